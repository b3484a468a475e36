import type { Page } from 'puppeteer-core'
import { testKey } from './ai_server.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'

/** Somebody who chats in the real browser, wherever the chat is open. */
export class ChatPerson {
  readonly window: Page

  constructor(window: Page) {
    this.window = window
  }

  async press(...keys: readonly string[]): Promise<void> {
    for (const key of keys) await this.window.locator(shownAs(key)).click()
  }

  async fill(fields: Readonly<Record<string, string>>): Promise<void> {
    for (const [key, text] of Object.entries(fields)) {
      await this.window.locator(shownAs(key)).click({ count: 3 })
      await this.window.keyboard.press('Backspace')
      await this.window.keyboard.type(text)
    }
  }

  /** In a wide window. */
  async openChat(): Promise<void> {
    await pressKey(this.window, 'Control+J')
    await this.window.waitForSelector(shownAs('notebook-chat-input-field'))
  }

  /** From a chat that has no model yet. */
  async connectModel(server: { readonly url: string }, protocol?: string): Promise<void> {
    await this.press('notebook-conversation-empty-configure')
    await this.addProvider(server, protocol)
    await this.window.waitForSelector(shownAs('notebook-chat-input-field'))
  }

  /** In the settings of AI, which are open. */
  async addProvider(server: { readonly url: string }, protocol?: string): Promise<void> {
    await this.press('agent-provider-template-custom')
    if (protocol) await this.press('agent-provider-protocol', `agent-provider-protocol-${protocol}`)
    await this.fill({
      'agent-provider-name': 'Mine',
      'agent-provider-base-url': server.url.replace('http://', ''),
      'agent-provider-api-key': testKey,
    })
    await this.window.keyboard.press('Enter')
    await this.press('agent-provider-model-gpt-5', 'agent-provider-review', 'agent-provider-save')
    await this.press('agent-provider-done', 'browser-agent-settings-close')
  }

  async ask(question: string): Promise<void> {
    await this.window.locator(shownAs('notebook-chat-input-field')).click()
    await this.window.keyboard.type(question)
    await this.window.keyboard.press('Enter')
  }

  /** Waits until the chat reads like this, row by row. */
  async reads(...rows: readonly string[]): Promise<void> {
    await eventually(() => this.rows(), rows)
  }

  /** Each with its kind; times are left out. */
  async rows(): Promise<string[]> {
    const rows = (await this.window.evaluate(
      "[...document.querySelectorAll('[data-row]:not([inert] *)')].map((row) => [row.dataset.kind, row.innerText])",
    )) as [kind: string, text: string][]
    return rows.map(
      ([kind, text]) =>
        `${kind}: ${text
          .replaceAll(/\s+/g, ' ')
          .replace(/ · \d.*$/, '')
          .trim()}`,
    )
  }

  /** What can be done with a row, by its words. */
  async chooseFor(text: string, action: string): Promise<void> {
    await this.window.locator(`[data-row] ::-p-text(${text})`).click({ button: 'right' })
    await this.press(action)
  }
}

function shownAs(key: string): string {
  return `[data-testid="${key}"]:not([inert] *)`
}

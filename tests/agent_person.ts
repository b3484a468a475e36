import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import type { Browser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import * as config from '../protocol/agent_config.ts'
import { intent } from '../protocol/host_channels.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { ChatPerson } from './chat_person.ts'

export interface ProviderToUse {
  readonly provider: Omit<config.ProviderConfigInput, 'id' | 'name'>
  readonly model: string
}

/** What only a person does on a page. */
interface PersonsPart {
  readonly at: string
  readonly does: (page: Page) => Promise<void>
}

export interface PersonsTask {
  /** The page in front. */
  readonly page?: string
  readonly ask: string
  /** What the assistant leaves to them on the way. */
  readonly person?: PersonsPart
}

/** As if the person had set it up before. Only while no browser has the profile. */
export async function storeModel(profile: string, { provider, model }: ProviderToUse): Promise<void> {
  const window = testCore(openProfile(profile).support)
  await window.open()
  await window.call(config.configureProvider, {
    store: Handle.standing('AgentConfigStore'),
    provider: { id: 'mine', name: 'Mine', ...provider },
    models: [
      {
        id: model,
        displayName: model,
        providerId: 'mine',
        providerModel: model,
        capabilities: { entries: [] },
      },
    ],
  })
  window.core.close()
}

/** Somebody who has an assistant do things in the real browser. */
export class AgentPerson extends ChatPerson {
  readonly browser: Browser
  readonly #db: DatabaseSync

  constructor(browser: Browser) {
    super(browser.window)
    this.browser = browser
    this.#db = new DatabaseSync(join(browser.profile.support, 'vexlan.sqlite'), { readOnly: true })
  }

  /** In a tab of its own, in front. */
  async openPage(url: string): Promise<Page> {
    await this.closeChat()
    const { chromium, channels } = this.browser
    const open = new Set(chromium.targets())
    channels.call(intent.onUrlReceived, url)
    const target = await chromium.waitForTarget((each) => !open.has(each) && /^https?:/.test(each.url()))
    const page = await target.asPage()
    // What is typed before it has the focus is lost.
    await page.waitForFunction("document.readyState === 'complete' && document.hasFocus()", { polling: 20 })
    return page
  }

  async closeChat(): Promise<void> {
    const chat = '[data-testid="notebook-chat-input-field"]'
    if (!(await this.window.$(chat))) return
    await this.window.keyboard.press('Escape')
    await this.window.waitForSelector(chat, { hidden: true })
  }

  async askInNewChat(question: string): Promise<void> {
    await this.closeChat()
    await this.openChat()
    await this.press('conversation-menu', 'conversation-new-chat')
    const before = this.#count('agent_run')
    await this.window.locator('[data-testid="notebook-chat-input-field"]').click()
    await this.window.keyboard.sendCharacter(question)
    await this.window.keyboard.press('Enter')
    while (this.#count('agent_run') === before) await pause(20)
  }

  /** From the question to the end, with the person's own part. */
  async haveDone({ page, ask, person }: PersonsTask): Promise<void> {
    if (page) await this.openPage(page)
    await this.askInNewChat(ask)
    await this.waitForEnd(() => this.help(person))
  }

  /** What they have asked for last. */
  async stop(): Promise<void> {
    await this.closeChat()
    await this.openChat()
    await this.press('notebook-chat-send-button')
    await this.waitForEnd()
  }

  /** Waits until no assistant works any more, and does meanwhile what is up to the person. */
  async waitForEnd(meanwhile: () => Promise<void> = async () => {}): Promise<void> {
    while (this.#count("agent_run WHERE status = 'running'") > 0) {
      await meanwhile()
      await pause(50)
    }
  }

  /** Says yes to whatever an assistant asks, and does in its tab what it leaves to them. */
  async help(part?: PersonsPart): Promise<void> {
    const isAsked = (answer: string) => this.window.$(`[data-testid="agent-question-${answer}"]`)
    if (await isAsked('yes')) await this.#pressOnce('agent-question-yes')
    if (!part || !(await isAsked('show-tab'))) return
    await this.#pressOnce('agent-question-show-tab')
    // Until then the chat has the keyboard.
    await this.window.waitForFunction("document.activeElement?.localName === 'controlledframe'")
    await part.does(await this.pageAt(part.at))
    await this.returnTab()
  }

  async pageAt(url: string): Promise<Page> {
    return (await this.browser.chromium.waitForTarget((target) => target.url() === url)).asPage()
  }

  /** The one in front, to the assistant that waits for it. */
  async returnTab(): Promise<void> {
    await this.#pressOnce('agent-question-toast-return')
  }

  /** Wants nothing of what an assistant asks for. */
  async refuse(): Promise<void> {
    for (const answer of ['agent-question-no', 'agent-question-return'])
      if (await this.window.$(`[data-testid="${answer}"]`)) await this.#pressOnce(answer)
  }

  /** Once: where it has been, a second press would meet something else. A question takes none before it is calm. */
  async #pressOnce(key: string): Promise<void> {
    const question =
      '[data-testid="agent-question-toast"], section[data-kind="question"], section[data-kind="yours"]'
    const unready = `[inert] *, :is(${question}):not([data-calm]) *`
    const button = `[data-testid="${key}"]:not(${unready})`
    await this.window.locator(button).click()
    await this.window.waitForSelector(button, { hidden: true })
  }

  /** The runs of the last question, with those below it. */
  lastRuns(): { readonly steps: number; readonly tokens: number; readonly statuses: readonly string[] } {
    const runs = this.#db
      .prepare(
        `WITH RECURSIVE mine (id) AS (
          SELECT id FROM (SELECT agent_run.id FROM agent_run JOIN agent_thread ON number = thread_number
            WHERE parent_run_id IS NULL ORDER BY started_at_ms DESC LIMIT 1)
          UNION SELECT agent_run.id FROM mine JOIN agent_thread ON parent_run_id = mine.id
            JOIN agent_run ON thread_number = number)
        SELECT status, input_tokens + output_tokens AS tokens,
          (SELECT count(*) FROM agent_item WHERE run_id = agent_run.id AND view ->> 'tag' = 'tool') AS steps
        FROM agent_run WHERE id IN mine ORDER BY started_at_ms`,
      )
      .all() as unknown as { status: string; tokens: number; steps: number }[]
    const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0)
    return {
      steps: sum(runs.map(({ steps }) => steps)),
      tokens: sum(runs.map(({ tokens }) => tokens)),
      statuses: runs.map(({ status }) => status),
    }
  }

  bookmarks(): readonly string[] {
    const rows = this.#db.prepare('SELECT url FROM bookmark_node WHERE url IS NOT NULL').all()
    return rows.map(({ url }) => String(url))
  }

  /** Their cards. */
  async showAgentTabs(): Promise<void> {
    await this.press('browser-desktop-menu', 'all_tab_list')
    await this.window.locator('[data-testid^="browser-window-tab-"] ::-p-text(AI Workspace)').click()
  }

  /** Whether the next start will find it in a page. */
  isKept(text: string): boolean {
    return this.#count('tab_page_state WHERE instr(CAST(state AS TEXT), ?) > 0', text) > 0
  }

  /** As if the machine had lost its power. */
  async killAll(): Promise<void> {
    process.kill(-this.browser.processId, 'SIGKILL')
    await this.browser.core.kill()
    await this.browser.close()
  }

  #count(rows: string, ...values: readonly string[]): number {
    return Number(this.#db.prepare(`SELECT count(*) AS count FROM ${rows}`).get(...values)?.count)
  }
}

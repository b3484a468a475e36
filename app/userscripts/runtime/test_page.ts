import type { PageFrame } from '../../../protocol/page_world.ts'
import type { UserScript } from '../../../protocol/web_view/web_view.ts'
import type { ScriptedPage } from './scripted_page.ts'

const mainFrame: PageFrame = {
  frameId: 'main',
  isMainFrame: true,
  url: 'https://a.b/',
  origin: 'https://a.b',
}

/** A live page as the window sees it: the test says what its scripts answer. */
export class TestPage implements ScriptedPage {
  readonly id = 1
  readonly scripts: UserScript[] = []
  readonly evaluated: string[] = []
  probeAnswer: () => unknown = () => null
  commandAnswer: unknown = { ok: true, value: 'done' }
  reloads = 0
  readonly #handlers = new Map<string, (value: unknown, sender: PageFrame) => unknown>()

  onPageMessage(name: string, handle: (value: unknown, sender: PageFrame) => unknown): () => void {
    this.#handlers.set(name, handle)
    return () => this.#handlers.delete(name)
  }

  /** As if a script of ours in the page had said it. */
  say(name: string, value?: unknown, sender: Partial<PageFrame> = {}): unknown {
    return this.#handlers.get(name)?.(value, { ...mainFrame, ...sender })
  }

  event(pluginId: string, name = 'registered', payload?: unknown): void {
    this.say('vexlan_webview_plugin_bridge', { version: 2, kind: 'event', pluginId, name, payload })
  }

  async evaluateJavascript(source: string): Promise<unknown> {
    this.evaluated.push(source)
    return this.probeAnswer()
  }

  async callAsyncJavaScript(): Promise<{ value: unknown }> {
    this.evaluated.push('command')
    return { value: this.commandAnswer }
  }

  async openFramedPdf(): Promise<undefined> {}

  async readFramedTexts(): Promise<[]> {
    return []
  }

  async addUserScript(script: UserScript): Promise<void> {
    this.scripts.push(script)
  }

  async removeUserScriptsByGroupName(): Promise<void> {
    this.scripts.length = 0
  }

  getUrl(): string {
    return mainFrame.url
  }

  async reload(): Promise<void> {
    this.reloads++
  }
}

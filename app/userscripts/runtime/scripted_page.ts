import type { FramedPdf, FramedText } from '../../../protocol/framed_text.ts'
import type { PageFrame } from '../../../protocol/page_world.ts'
import type { UserScript } from '../../../protocol/web_view/web_view.ts'

/** What the plugins need of a live page. Scripts run in our own world there, which the page can't reach. */
export interface ScriptedPage {
  readonly id: number
  onPageMessage(name: string, handle: (value: unknown, sender: PageFrame) => unknown): () => void
  evaluateJavascript(source: string): Promise<unknown>
  callAsyncJavaScript(
    functionBody: string,
    args: Readonly<Record<string, unknown>>,
  ): Promise<{ readonly value?: unknown; readonly error?: string | undefined }>
  addUserScript(script: UserScript): Promise<void>
  removeUserScriptsByGroupName(groupName: string): Promise<void>
  readFramedTexts(asShown: boolean): Promise<readonly (FramedPdf | FramedText)[]>
  openFramedPdf(frameId: string): Promise<string | undefined>
  getUrl(): string | undefined
  reload(): Promise<void>
}

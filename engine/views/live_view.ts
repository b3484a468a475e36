import type { CDPSession } from 'puppeteer-core'
import type { VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import { ViewHistory } from './history.ts'

type Tell = <T extends { readonly viewId: number }>(event: ChannelMethod<T, void>, argument: T) => void

/** The engine's end of one page element. */
export class LiveView {
  readonly id: number
  /** Also the id of its main frame: it stays the same for the view's whole life. */
  readonly targetId: string
  readonly session: CDPSession
  readonly history: ViewHistory
  settings: VexlanWebViewSettings
  /** What the main frame shows. */
  address = ''
  readonly #tell: Tell

  constructor(options: Pick<LiveView, 'id' | 'targetId' | 'session' | 'settings'> & { tell: Tell }) {
    this.id = options.id
    this.targetId = options.targetId
    this.session = options.session
    this.settings = options.settings
    this.#tell = options.tell
    this.history = new ViewHistory(this)
  }

  tell<T extends { readonly viewId: number }>(
    event: ChannelMethod<T, void>,
    fields: Omit<T, 'viewId'>,
  ): void {
    this.#tell(event, { ...fields, viewId: this.id } as T)
  }

  /** A view may close under any command. Every other failure is a fault of ours. */
  ignoreIfClosed = (error: unknown): void => {
    if (!this.session.detached) throw error
  }
}

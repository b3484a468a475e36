import {
  type AskedInAppView,
  type InAppViewReport,
  type InAppViewRequest,
  inAppViews,
} from '../protocol/in_app_view.ts'
import type { Channels } from './channels.ts'

type Tell = (report: InAppViewReport) => void

/** Pages that other programs want to show over the workspace. There is one at a time. */
export class InAppViews {
  readonly #tells = new Map<number, Tell>()
  #waiting: AskedInAppView | undefined
  #send: ((asked: AskedInAppView) => void) | undefined
  #lastId = 0

  /** `tell` hears everything about the view, with `close` at the end. */
  ask(request: InAppViewRequest, tell: Tell): void {
    const asked = { id: ++this.#lastId, request }
    this.#tells.set(asked.id, tell)
    if (this.#send) {
      this.#send(asked)
      return
    }
    this.#endAllBut(asked.id)
    this.#waiting = asked
  }

  serve(channels: Channels): void {
    channels.serve(inAppViews.request, () => {
      const asked = this.#waiting
      this.#waiting = undefined
      this.#send = (next) => channels.call(inAppViews.onRequest, next)
      // A window that loads anew has lost those that it had.
      this.#endAllBut(asked?.id)
      return asked
    })
    channels.serve(inAppViews.report, ({ id, report }) => {
      this.#tells.get(id)?.(report)
      if (report.method === 'close') this.#tells.delete(id)
    })
  }

  #endAllBut(id: number | undefined): void {
    for (const [ended, tell] of this.#tells) {
      if (ended === id) continue
      this.#tells.delete(ended)
      tell({ method: 'close' })
    }
  }
}

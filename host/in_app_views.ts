import type {
  AskedInAppView,
  InAppViewReport,
  InAppViewRequest,
  ReportOfInAppView,
} from '../protocol/in_app_view.ts'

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

  /** The one that waits. From the first call on, new ones are sent. */
  take(send: (asked: AskedInAppView) => void): AskedInAppView | undefined {
    const asked = this.#waiting
    this.#waiting = undefined
    this.#send = send
    // A window that loads anew has lost those that it had.
    this.#endAllBut(asked?.id)
    return asked
  }

  readonly report = ({ id, report }: ReportOfInAppView): void => {
    this.#tells.get(id)?.(report)
    if (report.method === 'close') this.#tells.delete(id)
  }

  #endAllBut(id: number | undefined): void {
    for (const [ended, tell] of this.#tells) {
      if (ended === id) continue
      this.#tells.delete(ended)
      tell({ method: 'close' })
    }
  }
}

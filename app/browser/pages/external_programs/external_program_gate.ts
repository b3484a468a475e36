import { type RefusalReason, resolveAddress } from '../../../../protocol/external_programs.ts'

export interface ProgramRequest<Page> {
  readonly id: string
  readonly url: string
  readonly program: string
  readonly page: Page
  /** Without a person's hand in it, the page is said to be stopped; the person may still let it. */
  readonly isWanted: boolean
  /** Whoever asks in the place of the page. */
  readonly asker?: string | undefined
  readonly endsAtMs: number
}

interface WantedNavigation {
  readonly url: string
  readonly isMainFrame: boolean
  /** The page acts on something that the person is doing right now. */
  readonly hasGesture: boolean
  readonly asker?: string
}

type GateDecision<Page> =
  | { readonly kind: 'browser' }
  | { readonly kind: 'refused'; readonly reason: RefusalReason | GateRefusal }
  | { readonly kind: 'asked'; readonly request: ProgramRequest<Page> }

type GateRefusal = 'subframe' | 'inactiveSource' | 'confirmationAlreadyVisible' | 'missingActivation'

const clickCountsMs = 5000
const wantedRequestMs = 15_000
const unwantedRequestMs = 5000

let lastRequest = 0

/**
 * Decides whether a page may ask to open another program. Each time takes a person's hand anew, and only one request is
 * open at a time. A page is one document of a tab, whatever stands for it.
 */
export class ExternalProgramGate<Page extends object> {
  #request: ProgramRequest<Page> | undefined
  #clicks = new WeakMap<Page, { readonly url: string; readonly endsAtMs: number }>()
  /** Whether the person sees the page and uses this browser. */
  readonly #isInFront: (page: Page) => boolean

  constructor(isInFront: (page: Page) => boolean) {
    this.#isInFront = isInFront
  }

  /** None once its time is over. */
  get request(): ProgramRequest<Page> | undefined {
    if (this.#request && this.#request.endsAtMs <= Date.now()) this.#request = undefined
    return this.#request
  }

  noteClick(page: Page, url: string): void {
    if (this.#isInFront(page)) this.#clicks.set(page, { url, endsAtMs: Date.now() + clickCountsMs })
  }

  decide({ url, isMainFrame, hasGesture, asker }: WantedNavigation, page: Page): GateDecision<Page> {
    const resolution = resolveAddress(url)
    if (resolution.kind !== 'program') return resolution
    if (!isMainFrame) return refused('subframe')
    if (!this.#isInFront(page)) return refused('inactiveSource')
    // Whoever follows another link meanwhile means that one.
    if (this.request && !this.#hasClicked(page, url)) return refused('confirmationAlreadyVisible')
    if (!hasGesture && !this.#hasClicked(page, url)) return refused('missingActivation')
    this.forgetClick(page)
    this.#request = {
      id: `external-navigation-request-${++lastRequest}`,
      url,
      program: resolution.program,
      page,
      isWanted: hasGesture,
      asker,
      endsAtMs: Date.now() + (hasGesture ? wantedRequestMs : unwantedRequestMs),
    }
    return { kind: 'asked', request: this.#request }
  }

  /** True once for a request that is still open, while the page that asked is still in front. */
  release(request: ProgramRequest<Page>): boolean {
    const isOpen = this.request === request
    if (isOpen) this.#request = undefined
    return isOpen && this.#isInFront(request.page)
  }

  forgetClick(page: Page): void {
    this.#clicks.delete(page)
  }

  /** The document has gone, and with it whatever it wanted. */
  forgetPage(page: Page): void {
    this.forgetClick(page)
    if (this.#request?.page === page) this.#request = undefined
  }

  forgetAll(): void {
    this.#clicks = new WeakMap()
    this.#request = undefined
  }

  #hasClicked(page: Page, url: string): boolean {
    const click = this.#clicks.get(page)
    return click !== undefined && click.url === url && click.endsAtMs > Date.now()
  }
}

function refused(reason: GateRefusal) {
  return { kind: 'refused', reason } as const
}

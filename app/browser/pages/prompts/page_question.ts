import { createElement } from 'react'
import {
  dismissGlassModal,
  type OverlayRequest,
  showGlassModal,
} from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { EndQuestions } from './PagePrompt.tsx'
import type { PagePatience } from './page_patience.ts'

/** Something that a page wants to know from the person. It is over when the document that asks has gone. */
export class PageQuestion {
  readonly tab: BrowserTabRuntime
  readonly #page: VexlanWebViewController
  readonly #lifetime: AbortSignal
  readonly #patience: PagePatience | undefined

  constructor(
    tab: BrowserTabRuntime,
    page: VexlanWebViewController,
    { lifetime, patience }: { readonly lifetime: AbortSignal; readonly patience?: PagePatience },
  ) {
    this.tab = tab
    this.#patience = patience
    this.#page = page
    this.#lifetime = AbortSignal.any([tab.pageLifetime, lifetime])
  }

  /** What nobody can see gets no answer but the safe one. */
  get isSeen(): boolean {
    const { tab } = this
    const isInFront = tab.page === this.#page && store.get(activeTabIdProvider) === tab.id
    // In place of a page that could not be shown, the person sees why.
    const isShown = this.#page.isShown || tab.state.error !== undefined
    return !this.isOver && isInFront && isShown && !this.#patience?.isEnded
  }

  get isOver(): boolean {
    return this.#lifetime.aborted
  }

  /** The host of the page that the person sees, whatever frame of it asks. */
  get pageHost(): string {
    return hostOf(this.#page.getUrl()) ?? ''
  }

  /** None when the person has chosen nothing, or could not. */
  async ask<Answer>(
    render: OverlayRequest<Answer>['render'],
    options: Pick<OverlayRequest<Answer>, 'dismissible'> = {},
  ): Promise<Answer | undefined> {
    if (!this.isSeen) return undefined
    const show = () => this.#show(render, options)
    return this.#patience ? this.#patience.askInTurn(show) : show()
  }

  async #show<Answer>(
    render: OverlayRequest<Answer>['render'],
    options: Pick<OverlayRequest<Answer>, 'dismissible'>,
  ): Promise<Answer | undefined> {
    if (!this.isSeen) return undefined
    const id = {}
    const close = () => dismissGlassModal(id)
    this.#lifetime.addEventListener('abort', close)
    const answer = await showGlassModal(this.#withEnd(render), { ...options, id, onBack: close })
    this.#patience?.noteAnswer()
    this.#lifetime.removeEventListener('abort', close)
    return this.isOver ? undefined : answer
  }

  #withEnd<Answer>(render: OverlayRequest<Answer>['render']): OverlayRequest<Answer>['render'] {
    const patience = this.#patience
    if (!patience?.isTried) return render
    return (modal) => {
      const endQuestions = () => {
        patience.end()
        modal.close()
      }
      return createElement(EndQuestions, { value: endQuestions }, render(modal))
    }
  }
}

/** With its port, which is part of a site's name on a person's own machine. */
export function hostOf(url: string | undefined): string | undefined {
  return URL.parse(url ?? '')?.host || undefined
}

import {
  agentPageCommands,
  type StepInPage,
  type StepOutcome,
} from '../../../../protocol/agent_page_words.ts'
import type {
  AgentPageActResult,
  AgentPageStep,
  AgentPageTarget,
  AgentPageView,
  StepFailure,
} from '../../../../protocol/agent_pages.ts'
import { isOnSites, siteOf } from '../../../../protocol/agent_sites.ts'
import { isBareQuestion, isFinalQuestion } from '../../../../protocol/final_words.ts'
import { protectedPageKind } from '../../../../protocol/protected_pages.ts'
import { pageOf } from '../../../browser/tabs/tab_state.ts'
import { within } from '../../../platform/time_limit.ts'
import { hasOwnFormEdits } from '../../../userscripts/runtime/form_edits.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { AttendedTab } from './attended_tab.ts'
import { describeChanges } from './describe_changes.ts'
import { viewTab } from './look_at_page.ts'
import { pointInPage } from './picture_of_page.ts'

/** Why a step was not done, as the core is told. */
export class StepRefused extends Error {
  readonly told: Pick<AgentPageActResult, 'failure' | 'reason' | 'isUnknown' | 'needs'>

  constructor(told: StepRefused['told']) {
    super(told.failure)
    this.told = told
  }
}

const refuse = (failure: string, reason: StepFailure = 'unsupportedAction') =>
  new StepRefused({ failure, reason })

const lookEveryMs = 50
const longestWaitMs = 60_000
const answerLimitMs = 10_000
const loadLimitMs = 15_000
/** What else belongs to a page that is there. */
const picturesLimitMs = 2000
const gone: StepOutcome = { kind: 'failed', failure: 'the tab has closed', reason: 'scopeEnded' }

/** What an assistant does in a tab in one go. */
export class PageSteps {
  /** After the last step. */
  view: AgentPageView
  readonly #attended: AttendedTab
  readonly #stopped: Promise<never>
  readonly #signal: AbortSignal

  constructor(attended: AttendedTab, view: AgentPageView, signal: AbortSignal) {
    this.#attended = attended
    this.view = view
    this.#signal = signal
    const stopped = Promise.withResolvers<never>()
    stopped.promise.catch(() => {})
    const stop = () => stopped.reject(new Error('cancelled'))
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop)
    this.#stopped = stopped.promise
  }

  async take(step: AgentPageStep): Promise<void> {
    this.#signal.throwIfAborted()
    if (this.#attended.dialog && step.kind !== 'answerDialog')
      throw refuse('the page waits for the answer to its dialog: use answerDialog')
    this.#refuseIdleStep(step)
    const { refusals, openedTabIds } = this.#attended
    const [refusalsBefore, openedBefore] = [refusals.length, openedTabIds.length]
    await this.#run(step)
    if (step.kind !== 'wait') await this.#settle()
    if (step.kind === 'open') this.#checkArrival(refusalsBefore)
    const before = this.view
    this.view = await this.#unlessStopped(viewTab(this.#attended.tab))
    if (this.view.dialog && !before.dialog) this.#attended.viewBeforeDialog = before
    const changes = describeChanges(before, this.view, {
      refusals: refusals.slice(refusalsBefore),
      hasUsedKeys: step.kind === 'keys',
    })
    const hasEffect = changes !== '' || openedTabIds.length > openedBefore
    const isIdle = !hasEffect && !['open', 'back', 'wait', 'answerDialog'].includes(step.kind)
    this.#attended.idleStep = isIdle ? { step: JSON.stringify(step), count: 0 } : undefined
  }

  #checkArrival(refusalsBefore: number): void {
    const { refusals, tab } = this.#attended
    const refusal = refusals[refusalsBefore]
    if (refusal !== undefined) throw refuse(`the page wanted ${refusal}`)
    if (tab.state.error !== undefined) throw refuse('the page could not be loaded', 'navigation')
    if (tab.navigation.isLeaving)
      throw refuse('the page has not come so far: wait, or open it in a new tab', 'timeout')
  }

  /** Models try the same again and again, however little comes of it. */
  #refuseIdleStep(step: AgentPageStep): void {
    const { idleStep } = this.#attended
    if (!idleStep || idleStep.step !== JSON.stringify(step)) return
    if (idleStep.count++ > 0 && step.kind !== 'scroll')
      throw new StepRefused({
        needs: { kind: 'takeOver', reason: 'realInput', label: this.#attended.pressed ?? '' },
      })
    throw refuse('the same step had no effect just now: look at the page again, and try another way')
  }

  async #run(step: AgentPageStep): Promise<void> {
    const { tab, dialog } = this.#attended
    switch (step.kind) {
      case 'open':
        if (!tab.navigation.load({ url: step.url }))
          throw refuse(`${step.url} is no address of a web page`, 'navigation')
        return
      case 'back':
        if (!tab.navigation.canGo(-1)) throw refuse('there is no page to go back to', 'navigation')
        if (tab.page && hasOwnFormEdits(tab.page))
          throw refuse('the person has written something here that would be lost: open a page in a new tab')
        tab.navigation.go(-1)
        return
      case 'wait':
        return this.#wait(step)
      case 'answerDialog': {
        if (!dialog) throw refuse('no dialog is open')
        if (step.isAccepted && dialog.kind !== 'alert') this.#checkSite()
        if (step.isAccepted && dialog.kind !== 'alert' && this.#isFinal(dialog.message))
          throw new StepRefused({ needs: { kind: 'lastStep', label: dialog.message } })
        const { interrupted } = this.#attended
        this.#attended.interrupted = undefined
        dialog.answer(step.isAccepted, step.text)
        if (interrupted) await this.#finish(interrupted)
        return
      }
      default:
        return this.#actInPage(step)
    }
  }

  #isFinal(question: string): boolean {
    const { pressed = '' } = this.#attended
    return isFinalQuestion(question) || (isBareQuestion(question) && isFinalQuestion(`${pressed}?`))
  }

  /** An answer is as good as typing and pressing. */
  #checkSite(): void {
    const { url } = this.view
    const host = siteOf(url)
    if (host === undefined || isOnSites(url, this.#attended.work?.sites ?? [])) return
    throw new StepRefused({ needs: { kind: 'useSite', host } })
  }

  async #actInPage(step: StepInPage): Promise<void> {
    const { tab } = this.#attended
    if (pageOf(tab.state) !== 'webView') throw refuse('this tab has no web page: begin with open')
    if (protectedPageKind(this.view.url) !== undefined)
      throw new StepRefused({ needs: { kind: 'takeOver', reason: 'protectedPage' } })
    const { sites } = this.#attended.work ?? { sites: [] }
    const page = tab.openPage()
    const placed = inPage(step, page)
    if (step.kind === 'press') this.#attended.pressed = nameIn(this.view.content, step.target)
    await this.#finish(page.callEngine(agentPageCommands.act, { step: placed, sites }, gone))
  }

  /** A dialog holds up the page, and with it the answer. */
  async #finish(acting: Promise<StepOutcome>): Promise<void> {
    const answered = within(answerLimitMs, acting).catch((): StepOutcome => ({ kind: 'unknown' }))
    const outcome = await this.#unlessStopped(Promise.race([answered, this.#attended.untilDialog]))
    if (outcome === undefined) {
      acting.catch(() => {})
      this.#attended.interrupted = acting
    } else if (outcome.kind === 'failed') throw refuse(outcome.failure, outcome.reason)
    else if (outcome.kind === 'needs') throw new StepRefused({ needs: outcome.needs })
    else if (outcome.kind === 'unknown')
      throw new StepRefused({ failure: 'the page did not answer', reason: 'outcomeUnknown', isUnknown: true })
  }

  async #wait({ text, ms }: Extract<AgentPageStep, { readonly kind: 'wait' }>): Promise<void> {
    const endMs = Date.now() + Math.min(ms, longestWaitMs)
    for (;;) {
      if (text !== undefined) {
        const found = await this.#unlessStopped(viewTab(this.#attended.tab, { search: text }))
        if (found.content !== '' || found.dialog) return
      }
      const restMs = endMs - Date.now()
      if (restMs <= 0) break
      await this.#pause(text === undefined ? restMs : Math.min(restMs, lookEveryMs))
    }
    if (text !== undefined) throw refuse(`"${text}" has not come`, 'timeout')
  }

  async #settle(): Promise<void> {
    const { tab } = this.#attended
    await this.#whileShort(loadLimitMs, () => tab.navigation.isLeaving)
    const { page } = tab
    if (!page) return
    const settling = within(loadLimitMs, page.callEngine(agentPageCommands.settle, {}, undefined))
    settling.catch(() => {})
    // Of one that hangs, the next look tells.
    await this.#unlessStopped(Promise.race([settling.catch(() => {}), this.#attended.untilDialog]))
    await this.#whileShort(picturesLimitMs, () => tab.state.isLoading)
  }

  async #whileShort(limitMs: number, isUnderWay: () => boolean): Promise<void> {
    for (const endMs = Date.now() + limitMs; isUnderWay() && Date.now() < endMs; ) {
      if (this.#attended.dialog) return
      await this.#pause(lookEveryMs)
    }
  }

  #pause(ms: number): Promise<void> {
    return this.#unlessStopped(new Promise((resolve) => setTimeout(resolve, ms)))
  }

  #unlessStopped<T>(work: Promise<T>): Promise<T> {
    return Promise.race([work, this.#stopped])
  }
}

/** As the view tells of it. */
function nameIn(content: string, target: AgentPageTarget): string | undefined {
  const line = typeof target === 'string' && content.split('\n').find((each) => each.endsWith(`[${target}]`))
  return line ? /"(.*)"/.exec(line)?.[1] : undefined
}

/** Points are told in the pixels of the latest picture. */
function inPage(step: StepInPage, page: VexlanWebViewController): StepInPage {
  const place = (target: AgentPageTarget) => (typeof target === 'string' ? target : pointInPage(page, target))
  if (step.kind === 'drag') return { ...step, target: place(step.target), to: place(step.to) }
  return step.kind === 'press' || step.kind === 'hover' ? { ...step, target: place(step.target) } : step
}

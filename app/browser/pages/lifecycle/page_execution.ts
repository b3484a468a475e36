import { SerialTaskChain } from '../../../core_bridge/runtime/serial_task_chain.ts'
import { store } from '../../../platform/store.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { hasPendingFormEdits, isWorkedIn } from '../../../userscripts/runtime/form_edits.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { pageAreaProvider } from '../../chrome/page_area.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { currentEntry } from '../../tabs/navigation_history.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { keepTabPicture } from '../pictures/tab_picture.ts'
import type { Clock } from './clock.ts'
import type { KeptPageState } from './kept_page_state.ts'
import { recordPageEvent } from './lifecycle_journal.ts'
import { tellOfSilence } from './sound_notice.ts'

/**
 * How long a page stays behind others until it is watched and has a picture, until it is frozen, and until its process is
 * given back.
 */
const watchMs = 5000
const freezeMs = 30_000
const sleepMs = 900_000
/** Where somebody has done something, a large piece of a file may be on its way, and only the next one shows it. */
const freezeWorkedInMs = 120_000
/** How often it is looked whether what keeps a page has ended. */
const checkIntervalMs = 30_000
/**
 * A frozen page runs for a moment now and then. Many ask their site every minute whether there is anything new, and lose
 * its sign-in without that.
 */
const breath = { everyMs: 60_000, ms: 5000 }

let leavingCount = 0
/** Each is drawn whole for its picture: fifty at once take the memory of fifty windows. */
const unseenPictures = new SerialTaskChain()

/** What decides how far a page may run. */
export interface PageSituation {
  readonly isShown: boolean
  /** Somebody works with it, seen or not. */
  readonly isHeld: boolean
  readonly isLoading: boolean
  /** Whether the tab may go to sleep without anybody asking for it. */
  readonly maySleep: boolean
  readonly mayPlayAudio: boolean
  /** It plays on unheard, so that it can be heard again at any time. */
  readonly isMuted: boolean
}

export type MemoryPressure = 'moderate' | 'critical'

/** Lets a page run while it is needed, freezes it behind others, and ends it when its tab can do without. */
export class PageExecution {
  /** Its place among all pages in the order in which they were left; zero while nobody has needed it. */
  leftAs = 0
  readonly #tab: BrowserTabRuntime
  readonly #view: VexlanWebViewController
  readonly #state: KeptPageState
  readonly #clock: Clock
  #situation: PageSituation | undefined
  #behindSinceMs: number | undefined
  /** It has been told to stand still, and can come back as it was then. */
  #isStopped = false
  #canComeBack = false
  #isSoundHalted = false
  #isWatched = false
  #picture: Promise<void> | undefined
  #callOff = () => {}
  #callOffBreath = () => {}
  #titleBehind: string | undefined
  readonly #reviews = new SerialTaskChain()

  constructor(tab: BrowserTabRuntime, view: VexlanWebViewController, state: KeptPageState, clock: Clock) {
    this.#tab = tab
    this.#view = view
    this.#state = state
    this.#clock = clock
    tab.pageLifetime.addEventListener('abort', () => {
      this.#callOff()
      this.#callOffBreath()
    })
  }

  /** What a person has done there goes with the page, so only want of memory ends it. */
  get holdsWork(): boolean {
    return isWorkedIn(this.#view)
  }

  follow(situation: PageSituation): void {
    const before = this.#situation
    const names = Object.keys(situation) as (keyof PageSituation)[]
    if (names.every((name) => situation[name] === before?.[name])) return
    this.#situation = situation
    const { isShown, isHeld, mayPlayAudio, isMuted } = situation
    if (mayPlayAudio !== before?.mayPlayAudio || isMuted !== before.isMuted) {
      this.#letBeHeard(mayPlayAudio)
      if (before) this.#try(mayPlayAudio ? this.#playSoundOn() : this.#leaveSound())
    }
    if (isShown || isHeld) this.#run(isShown)
    else {
      const hasLoaded = before?.isLoading === true && !situation.isLoading
      this.#leaveBehind({ wasShown: before?.isShown ?? false, hasLoaded })
    }
  }

  /**
   * Takes the next step that a page behind others is due for; when memory runs short, all of them are due. Answers
   * whether the tab sleeps now.
   */
  review(pressure?: MemoryPressure): Promise<boolean> {
    return this.#reviews.add(() => this.#review(pressure))
  }

  #run(isShown: boolean): void {
    this.#callOff()
    this.#behindSinceMs = undefined
    this.leftAs = ++leavingCount
    this.#tab.update({ executionPhase: isShown ? 'active' : 'hidden' })
    this.#watchWork(false)
    if (this.#isStopped) this.#try(this.#resume())
  }

  #watchWork(isWatched: boolean): void {
    if (isWatched === this.#isWatched) return
    this.#isWatched = isWatched
    this.#try(this.#view.activity.watchWork(isWatched))
  }

  #letBeHeard(mayPlayAudio: boolean): void {
    this.#view.activity.setAudioPlaybackAllowed(mayPlayAudio && !this.#situation?.isMuted)
    this.#tab.update({ isQuietBehind: !mayPlayAudio })
  }

  /** Whoever is heard in a call goes on hearing the others. All else is silent now. */
  async #leaveSound(): Promise<void> {
    const { playing, capturing } = await this.#view.activity.readExecutionActivity()
    if (this.#situation?.mayPlayAudio || this.#situation?.isMuted) return
    if (capturing) this.#letBeHeard(true)
    else if (playing) {
      tellOfSilence()
      this.#isSoundHalted = true
      await this.#view.activity.haltSound(true)
    }
  }

  async #playSoundOn(): Promise<void> {
    if (!this.#isSoundHalted) return
    this.#isSoundHalted = false
    await this.#view.activity.haltSound(false)
  }

  async #resume(): Promise<void> {
    this.#callOffBreath()
    this.#isStopped = false
    this.#record('execution', '前台恢复 frozen → active')
    await this.#view.activity.setExecutionActive(true)
  }

  /** `hasLoaded` when somebody has left it half-way and the rest is there now. */
  #leaveBehind({ wasShown, hasLoaded }: { readonly wasShown: boolean; readonly hasLoaded: boolean }): void {
    if (this.#behindSinceMs === undefined) {
      this.#behindSinceMs = this.#clock.nowMs()
      this.#titleBehind = this.#title
      if (this.leftAs > 0) this.leftAs = ++leavingCount
      this.#record('execution', this.#tab.isPageShown ? '应用进入后台' : '标签进入后台')
    }
    if (wasShown && !this.#tab.isPageShown) this.#picture = keepTabPicture(this.#tab, this.#view)
    else if (hasLoaded && this.leftAs > 0) this.#picture = this.#pictureUnseen()
    if (this.#tab.state.executionPhase === 'active') this.#tab.update({ executionPhase: 'hidden' })
    this.#try(this.review())
  }

  async #review(pressure?: MemoryPressure): Promise<boolean> {
    const since = this.#behindSinceMs
    // A frozen page would never end loading.
    if (since === undefined || this.#situation?.isLoading !== false || this.#tab.pageLifetime.aborted)
      return false
    this.#callOff()
    const frozenAfterMs = this.holdsWork ? freezeWorkedInMs : freezeMs
    const reasonFor = (delayMs: number) =>
      pressure ? `内存压力 ${pressure}` : `后台超过 ${delayMs / 1000} 秒`
    if (!pressure && this.#isEarly(since + watchMs)) return false
    if (!this.#isStopped) {
      this.#watchWork(true)
      this.#picture = this.#pictureUnseen()
    }
    if (!pressure && this.#isEarly(since + frozenAfterMs)) return false
    const partners = await partnersOf(this.#tab)
    if (this.#isNeededSince(since)) return false
    if (partners.some(({ state }) => state.executionPhase === 'active')) {
      this.#reviewAt(this.#clock.nowMs() + checkIntervalMs)
      return false
    }
    // With another title it tells the person something, such as how many are before them.
    const isTelling = !pressure && this.#title !== this.#titleBehind
    this.#titleBehind = this.#title
    // For somebody who has done nothing in it, it works no longer than it stays.
    const mayWork = this.holdsWork || (!pressure && this.#clock.nowMs() < since + sleepMs)
    if (!this.#isStopped && (isTelling || (mayWork && (await this.#view.activity.isAtWork())))) {
      this.#reviewAt(this.#clock.nowMs() + checkIntervalMs)
      return false
    }
    if (!this.#isStopped && !(await this.#stop(since, reasonFor(frozenAfterMs)))) return false
    if (!this.#situation?.maySleep || hasPendingFormEdits(this.#view)) return false
    if (!pressure && (this.holdsWork || this.#isEarly(since + sleepMs))) return false
    if (!pressure && partners.length > 0) {
      this.#reviewAt(this.#clock.nowMs() + checkIntervalMs)
      return false
    }
    // It may have been too busy to answer when it was stopped.
    if (!this.#canComeBack) this.#canComeBack = await this.#state.store()
    if (!this.#canComeBack || this.#isNeededSince(since)) return false
    this.#record('evicted', reasonFor(sleepMs))
    this.#tab.putToSleep()
    return true
  }

  /** Of a page that has come behind others: after a restart its card would have nothing to show. */
  #pictureUnseen(): Promise<void> {
    return unseenPictures.add(() => this.#pictureInTurn())
  }

  async #pictureInTurn(): Promise<void> {
    const { picture, error } = this.#tab.state
    if ((picture && !picture.isPartial) || error !== undefined) return
    // In the meantime it may have been needed, or gone.
    if (this.#behindSinceMs === undefined || this.#tab.pageLifetime.aborted) return
    this.#tab.drawUnseen(store.get(pageAreaProvider), { isPictured: true })
    await keepTabPicture(this.#tab, this.#view)
    // Whoever works with it by now has it drawn for himself.
    if (!this.#situation?.isHeld) this.#tab.drawUnseen(undefined)
  }

  /** Answers whether the page is still behind others and has nothing to do there. */
  async #stop(since: number, reason: string): Promise<boolean> {
    const { playing, capturing } = await this.#view.activity.readExecutionActivity()
    if (this.#isNeededSince(since)) return false
    if (capturing || (playing && this.#situation?.mayPlayAudio)) {
      if (this.#tab.state.executionPhase !== 'protected')
        this.#record('protected', `媒体播放=${playing} 采集=${capturing}`)
      this.#tab.update({ executionPhase: 'protected' })
      this.#reviewAt(this.#clock.nowMs() + checkIntervalMs)
      return false
    }
    this.#canComeBack = await this.#state.store()
    // A frozen page gives none.
    await this.#picture
    await this.#pictureUnseen()
    if (this.#isNeededSince(since)) return false
    this.#isStopped = true
    this.#watchWork(false)
    await this.#view.activity.setExecutionActive(false, playing)
    if (this.#isNeededSince(since)) return false
    this.#tab.update({ executionPhase: 'frozen' })
    if (!playing) this.#breatheLater()
    this.#record('execution', `${reason}：active → frozen`)
    this.#log('debug', `tab_execution_native_ack tabId=${this.#tab.id} state=frozen`)
    return true
  }

  #breatheLater(): void {
    this.#callOffBreath = this.#clock.callAfter(breath.everyMs, () => this.#try(this.#breathe()))
  }

  async #breathe(): Promise<void> {
    const rest = async () => {
      const canComeBack = await this.#state.store()
      if (!this.#isStopped) return
      this.#canComeBack = canComeBack
      await this.#view.activity.setExecutionActive(false)
      // The tab may have closed or gone to sleep meanwhile.
      if (this.#isStopped && !this.#tab.pageLifetime.aborted) this.#breatheLater()
    }
    this.#callOffBreath = this.#clock.callAfter(breath.ms, () => this.#try(rest()))
    await this.#view.activity.setExecutionActive(true)
  }

  get #title(): string | undefined {
    return currentEntry(this.#tab.state.history)?.title
  }

  /** Whether the page has been needed after all, or has gone. */
  #isNeededSince(timeMs: number): boolean {
    return this.#behindSinceMs !== timeMs || this.#tab.pageLifetime.aborted
  }

  #isEarly(dueAtMs: number): boolean {
    if (this.#clock.nowMs() >= dueAtMs) return false
    this.#reviewAt(dueAtMs)
    return true
  }

  #reviewAt(timeMs: number): void {
    this.#callOff = this.#clock.callAfter(timeMs - this.#clock.nowMs(), () => this.#try(this.review()))
  }

  #try(work: Promise<unknown>): void {
    work.catch((error) => {
      if (this.#tab.pageLifetime.aborted) return
      this.#record('warning', String(error))
      this.#log('warning', `tab_execution_failed tabId=${this.#tab.id}`, error)
    })
  }

  #record(event: Parameters<typeof recordPageEvent>[1], reason: string): void {
    recordPageEvent(this.#tab, event, reason)
  }

  #log(level: 'debug' | 'warning', message: string, error?: unknown): void {
    if (!this.#tab.isPrivate) AppLogger.log(level, message, { scope: 'BrowserWebViewLifecycle', error })
  }
}

/**
 * The tabs whose pages can speak to this one: the window that has opened it, and those that it has opened. They lose
 * each other for good when one of them goes, and a sign-in in one of them would never end without the other.
 */
async function partnersOf(tab: BrowserTabRuntime): Promise<readonly BrowserTabRuntime[]> {
  const pairs = allOpenTabs().flatMap((other) => {
    if (other.state.openerTabId === tab.id) return [{ partner: other, opened: other }]
    return other.id === tab.state.openerTabId ? [{ partner: other, opened: tab }] : []
  })
  const areJoined = await Promise.all(
    pairs.map(({ opened }) => opened.page?.evaluateJavascript('!!opener && !opener.closed')),
  )
  return pairs.filter((_, index) => areJoined[index] === true).map(({ partner }) => partner)
}

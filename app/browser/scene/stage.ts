import { atom } from 'jotai'
import type { Rect } from '../../design/controls/chip_rects.ts'
import { AnimatedValue, onEachFrame, PhysicalSpring, reducesMotion } from '../../design/motion/motion.ts'
import { store } from '../../platform/store.ts'
import { bottomBar } from '../chrome/bottom_bar_controller.ts'
import { pageAreaProvider, windowSizeProvider } from '../chrome/page_area.ts'
import { cardFrame, onCardsMoved, placeOfCard, revealCard } from '../overview/overview_cards.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { pageOf } from '../tabs/tab_state.ts'
import {
  activateTab,
  activeTabIdProvider,
  type CommandResult,
  workspaceGraphProvider,
} from '../workspace/workspace.ts'
import { windowOfTab } from '../workspace/workspace_graph.ts'
import {
  type CardFrame,
  type Lift,
  liftDistance,
  liftedFrame,
  neighbourFrame,
  type Point,
  strideOf,
} from './card_frame.ts'
import { Flight, type FlightPoint, type Landing, velocityBetween } from './flight.ts'
import { FrontDrag, type Side } from './front_drag.ts'
import { gestureProfileOf, liftVelocity } from './release_rules.ts'
import { chosenDestination, isMoving, pagesOnCards, workspaceDestinationProvider } from './scene_state.ts'
import { StagedTab } from './staged_tab.ts'

const stagedTabIds = atom<readonly string[]>([])
/** The tabs that the scene shows, from the bottom to the top. */
export const stagedTabIdsProvider = atom((get) => get(stagedTabIds))

const isOverviewSeen = atom(false)
/** Whether anything of the overview is to be seen, be it on the way in or out. */
export const isOverviewSeenProvider = atom((get) => get(isOverviewSeen))

/** A tab that a finger has let go comes back to its place. */
interface Return {
  readonly from: Lift
  readonly isSideways: boolean
  readonly spring: PhysicalSpring
  elapsedMs: number
}

/** Tabs created so lately come from below; others that somebody chooses are simply there. */
const newForMs = 2000

/**
 * Where the tabs stand, and how they move: one frame loop places the live pages and what stands for them. React only
 * hears which tabs there are.
 */
class Stage {
  /** How far the tab in front is on its way to the overview, and how far it is moved sideways in pixels. */
  readonly progress = new AnimatedValue(0)
  readonly aside = new AnimatedValue(0)
  /** How far a finger has lifted it, in pixels. */
  readonly lifted = new AnimatedValue(0)
  /** How far the overview is to be seen behind it. */
  readonly reveal = new AnimatedValue(0)
  /** Where these two were when the last flight began. */
  #departure = { progress: 0, reveal: 0 }
  readonly #tabs = new Map<string, StagedTab>()
  readonly #surfaces = new Map<string, HTMLElement>()
  readonly #createdAtMs = new Map<string, number>()
  #knownTabIds: ReadonlySet<string> = new Set()
  #front: string | undefined
  #isNewInFront = false
  /** The tab from which the person came to the overview. */
  leftTabId: string | undefined
  #drag: FrontDrag | undefined
  #return: Return | undefined
  #stopFrames: (() => void) | undefined

  /** Once, before the first frame. */
  open(): void {
    store.sub(workspaceGraphProvider, () => this.#followWorkspace())
    store.sub(pageAreaProvider, () => this.#followArea())
    onCardsMoved(() => this.#followCards())
    this.#followWorkspace()
  }

  /** The element in which the tab's own page is drawn, or what stands for its live one. */
  attach(tabId: string, surface: HTMLElement): () => void {
    this.#surfaces.set(tabId, surface)
    this.#draw()
    return () => {
      if (this.#surfaces.get(tabId) === surface) this.#surfaces.delete(tabId)
    }
  }

  get front(): string | undefined {
    return this.#front
  }

  get isMoving(): boolean {
    return this.#stopFrames !== undefined
  }

  /** The topmost tab in flight at this place. */
  flyingTabAt({ x, y }: Point): string | undefined {
    const hit = [...this.#tabs.values()].findLast(({ flight, point: { left, top, width, height } }) => {
      return flight && x >= left && x < left + width && y >= top && y < top + height
    })
    return hit?.tabId
  }

  isHeadingForCard(tabId: string): boolean {
    return this.#tabs.get(tabId)?.flight?.landing === 'card'
  }

  // What a person asks for.

  showOverview(): void {
    const isThere = store.get(workspaceDestinationProvider) === 'overview'
    if (!isThere || this.#drag) this.#flyToOverview()
  }

  #flyToOverview(velocity: Point = { x: 0, y: 0 }): void {
    const drag = this.#drag
    const front = this.#tabs.get(this.#front ?? '')
    const inHand = front && drag ? [front, ...this.#neighbourTabs] : []
    store.set(chosenDestination, 'overview')
    this.leftTabId = this.#front
    this.#drag = undefined
    this.#return = undefined
    if (front) {
      revealCard(front.tabId)
      for (const tab of new Set([front, ...inHand])) {
        this.#flyToCard(tab, tab === front ? drag?.before(velocity) : undefined)
      }
    }
    this.#publish()
    this.#start()
  }

  openTab(tabId: string): Promise<CommandResult<void>> {
    const wasOverview = store.get(workspaceDestinationProvider) === 'overview'
    if (wasOverview || this.#tabs.get(tabId)?.flight) this.#flyToFront(tabId)
    return activateTab(tabId)
  }

  // What a finger does.

  /** Takes the tab in front, or one that it has caught in flight. */
  startDrag(caughtTabId?: string): void {
    const tab = this.#tabs.get(caughtTabId ?? this.#front ?? '')
    if (!tab) return
    const { flight, point } = tab
    const back = this.#return
    tab.flight = undefined
    tab.isRaised = true
    this.#front = tab.tabId
    this.#return = undefined
    this.#drag = flight
      ? new FrontDrag(store.get(windowSizeProvider), {
          frame: point,
          progress: point.progress,
          isInFlight: true,
        })
      : new FrontDrag(store.get(windowSizeProvider), {
          frame: this.#frontFrame,
          progress: 0,
          isInFlight: false,
          ...(back && { rest: { ...liftOf(back), isSideways: back.isSideways } }),
        })
    if (!flight) this.#stageNeighbours()
    this.#publish()
    this.#start()
  }

  moveDrag(by: Point): void {
    const passed = this.#drag?.moveBy(by, new Set(this.#neighbours.keys()))
    if (passed !== undefined) this.#changeTo(passed)
  }

  /** With the speed of the finger in pixels a second; without it, the finger was taken away. */
  endDrag(velocity?: Point): void {
    const drag = this.#drag
    const front = this.#tabs.get(this.#front ?? '')
    if (!drag || !front) return
    // The finger may have moved since the last frame.
    this.#draw()
    const release = velocity ? drag.release(velocity, new Set(this.#neighbours.keys())) : 'back'
    if (release === 'overview') {
      this.#flyToOverview(velocity)
      return
    }
    this.#drag = undefined
    const speed = velocity ?? { x: 0, y: 0 }
    if (drag.isCaught) {
      this.#flyToFront(front.tabId, drag.before(speed))
      void activateTab(front.tabId)
      return
    }
    const { lift } = drag
    const aside = release === 'back' ? lift.aside : lift.aside + release * strideOf(drag.frame)
    const share = drag.isSideways ? speed.x / -aside : liftVelocity(speed) / -lift.progress
    this.#return = {
      from: { ...lift, aside },
      isSideways: drag.isSideways,
      spring: new PhysicalSpring({
        mass: 1,
        stiffness: 280,
        damping: 34,
        start: 0,
        end: 1,
        velocity: Number.isFinite(share) ? Math.min(Math.max(share, -12), 12) : 0,
        rest: 0.001,
      }),
      elapsedMs: 0,
    }
    if (release !== 'back') this.#changeTo(release)
    this.#start()
  }

  // How tabs come and go.

  #flyToCard(tab: StagedTab, before: Lift | undefined): void {
    const card = placeOfCard(tab.tabId)
    if (!card) {
      this.#remove(tab.tabId)
      return
    }
    const velocity =
      tab.flight?.velocity ??
      (before && velocityBetween({ ...liftedFrame(before), progress: before.progress }, tab.point, 0.001))
    tab.isRaised = false
    if (tab.tabId === this.#front) this.#depart(tab.point)
    tab.flight = new Flight(tab.point, { ...card, radius: cardFrame.radius }, 'card', velocity)
  }

  #flyToFront(tabId: string, before?: Lift): void {
    const tab = this.#tabs.get(tabId) ?? this.#add(tabId, this.#startingPoint(tabId))
    const velocity =
      tab.flight?.velocity ??
      (before && velocityBetween({ ...liftedFrame(before), progress: before.progress }, tab.point, 0.001))
    // The last one flies above all others.
    this.#tabs.delete(tabId)
    this.#tabs.set(tabId, tab)
    tab.isRaised = true
    tab.isLive = true
    this.#depart(tab.point)
    tab.flight = new Flight(tab.point, this.#frontFrame, 'front', velocity)
    this.#front = tabId
    this.#isNewInFront = true
    store.set(chosenDestination, 'fullscreen')
    this.#publish()
    this.#start()
  }

  #depart({ progress }: FlightPoint): void {
    this.#departure = { progress, reveal: this.reveal.value }
  }

  /** A card in sight; what has none comes from below the window. */
  #startingPoint(tabId: string): FlightPoint {
    const { width, height } = store.get(windowSizeProvider)
    const card = placeOfCard(tabId)
    const isInSight =
      store.get(workspaceDestinationProvider) === 'overview' &&
      card &&
      card.top < height &&
      card.top + card.height > 0 &&
      card.left < width &&
      card.left + card.width > 0
    const size = card ?? { width: width / 2, height: height / 2 }
    const place = isInSight ? card : { ...size, left: (width - size.width) / 2, top: height }
    return { ...place, radius: cardFrame.radius, progress: 1 }
  }

  #changeTo(side: Side): void {
    const tabId = this.#neighbours.get(side)
    if (tabId === undefined) return
    this.#front = tabId
    const front = this.#tabs.get(tabId)
    if (front) front.isLive = true
    this.#stageNeighbours()
    this.#publish()
    void activateTab(tabId)
  }

  get #neighbours(): ReadonlyMap<Side, string> {
    const { tabIds = [] } = windowOfTab(store.get(workspaceGraphProvider), this.#front ?? '') ?? {}
    const at = tabIds.indexOf(this.#front ?? '')
    const sides = ([-1, 1] as const).flatMap((side) => {
      const tabId = tabIds[at + side]
      return tabId === undefined ? [] : [[side, tabId] as const]
    })
    return new Map(sides)
  }

  get #neighbourTabs(): readonly StagedTab[] {
    return [...this.#neighbours.values()].flatMap((tabId) => this.#tabs.get(tabId) ?? [])
  }

  /** Those further away are out of sight. */
  #stageNeighbours(): void {
    const neighbours = this.#neighbours
    const near = new Set([this.#front, ...neighbours.values()])
    for (const tab of [...this.#tabs.values()])
      if (!near.has(tab.tabId) && !tab.flight) this.#remove(tab.tabId)
    for (const [side, tabId] of neighbours) {
      if (this.#tabs.has(tabId)) continue
      const tab = this.#add(tabId, { ...neighbourFrame(this.#frontFrame, side), progress: 0 })
      tab.isLive = findTab(tabId)?.state.picture === undefined
    }
  }

  #add(tabId: string, point: FlightPoint): StagedTab {
    const tab = new StagedTab(tabId, point, () => this.#surfaces.get(tabId))
    this.#tabs.set(tabId, tab)
    return tab
  }

  #remove(tabId: string): void {
    this.#tabs.get(tabId)?.leave()
    this.#tabs.delete(tabId)
    this.#publish()
  }

  /** The tab is in front, without a flight. */
  #cutTo(tabId: string | undefined): void {
    this.#front = tabId
    this.#isNewInFront = true
    this.#drag = undefined
    this.#return = undefined
    const isInFront = store.get(workspaceDestinationProvider) === 'fullscreen'
    if (tabId !== undefined && isInFront && !this.#tabs.has(tabId))
      this.#add(tabId, { ...this.#frontFrame, progress: 0 })
    this.#settle()
  }

  /** Nothing moves any more: only what is to be seen stays. */
  #settle(): void {
    const isInFront = store.get(workspaceDestinationProvider) === 'fullscreen'
    for (const tab of [...this.#tabs.values()]) {
      const isFront = tab.tabId === this.#front && isInFront
      const staysOnCard = !isInFront && !tab.isRaised && (tab.flight || hasWebPage(tab.tabId))
      if (isFront) {
        tab.point = { ...this.#frontFrame, progress: 0 }
        tab.isLive = true
      }
      if (!isFront && !staysOnCard) this.#remove(tab.tabId)
    }
    this.#publish()
    this.#draw()
    // A page that is out of sight anyway may get its new height.
    if (!isInFront) bottomBar.settle('expanded', 'instant')
    else if (this.#isNewInFront) this.giveKeyboard()
  }

  /** Whoever opens a page or comes back to it goes on there, unless they are typing something else. */
  giveKeyboard(): void {
    this.#isNewInFront = false
    const tabId = this.#front ?? ''
    if (hasWebPage(tabId) && !document.activeElement?.matches('input, textarea'))
      findTab(tabId)?.page?.focus()
  }

  /** A live page that has landed stays on its card until the card has its picture. */
  releaseFromCard(tabId: string): void {
    const tab = this.#tabs.get(tabId)
    if (tab && !tab.isRaised && !tab.flight) this.#remove(tabId)
  }

  // What happens around the scene.

  #followWorkspace(): void {
    const graph = store.get(workspaceGraphProvider)
    const tabIds = new Set(graph.windows.flatMap((window) => window.tabIds))
    const nowMs = performance.now()
    for (const tabId of tabIds) {
      if (this.#knownTabIds.size > 0 && !this.#knownTabIds.has(tabId)) this.#createdAtMs.set(tabId, nowMs)
    }
    this.#knownTabIds = tabIds
    for (const tabId of [...this.#tabs.keys()]) if (!tabIds.has(tabId)) this.#remove(tabId)

    const active = store.get(activeTabIdProvider)
    if (active === this.#front) return
    const isNew = active !== undefined && nowMs - (this.#createdAtMs.get(active) ?? -newForMs) < newForMs
    if (isNew) {
      this.#createdAtMs.delete(active)
      this.#drag = undefined
      this.#return = undefined
      this.#flyToFront(active)
    } else {
      this.#cutTo(active)
    }
  }

  #followArea(): void {
    for (const tab of this.#tabs.values()) this.#retarget(tab)
    if (this.isMoving) return
    this.#settle()
  }

  #followCards(): void {
    for (const tab of this.#tabs.values()) if (!tab.isRaised) this.#retarget(tab)
    if (!this.isMoving) this.#draw()
  }

  /** What a tab flies to, or stands on, is elsewhere now. */
  #retarget(tab: StagedTab): void {
    const { flight } = tab
    const isToCard = flight ? flight.landing === 'card' : !tab.isRaised
    const card = isToCard ? placeOfCard(tab.tabId) : undefined
    if (isToCard && !card) {
      this.#remove(tab.tabId)
      return
    }
    const target = card ? { ...card, radius: cardFrame.radius } : this.#frontFrame
    if (!flight) {
      if (card) tab.point = { ...target, progress: 1 }
      return
    }
    const isScrolled = flight.target.width === target.width && flight.target.height === target.height
    if (isScrolled) flight.shiftBy({ x: target.left - flight.target.left, y: target.top - flight.target.top })
    else tab.flight = flight.to(target, flight.landing)
  }

  // The frame loop.

  get #area(): Rect {
    return store.get(pageAreaProvider)
  }

  get #frontFrame(): CardFrame {
    return { ...this.#area, radius: 0 }
  }

  #start(): void {
    if (this.#stopFrames) return
    store.set(isMoving, true)
    this.#stopFrames = onEachFrame((sinceLastFrameMs) => this.#advance(sinceLastFrameMs))
  }

  #advance(durationMs: number): void {
    const isAtOnce = reducesMotion()
    const back = this.#return
    if (back) {
      back.elapsedMs += durationMs
      if (isAtOnce || back.spring.isDoneAt(back.elapsedMs)) this.#return = undefined
    }
    for (const tab of [...this.#tabs.values()]) {
      const { flight } = tab
      if (!flight) continue
      flight.advance(durationMs)
      tab.point = isAtOnce ? { ...flight.target, progress: flight.landing === 'card' ? 1 : 0 } : flight.point
      if (isAtOnce || flight.isDone) tab.flight = undefined
    }
    const isAtRest = !this.#drag && !this.#return && [...this.#tabs.values()].every(({ flight }) => !flight)
    if (!isAtRest) {
      this.#draw()
      return
    }
    this.#stopFrames?.()
    this.#stopFrames = undefined
    this.#settle()
    store.set(isMoving, false)
  }

  #draw(): void {
    const front = this.#tabs.get(this.#front ?? '')
    const lift = this.#drag?.lift ?? (this.#return && liftOf(this.#return))
    if (front && lift) {
      front.point = { ...liftedFrame(lift), progress: lift.progress }
      for (const [side, tabId] of this.#neighbours) {
        const neighbour = this.#tabs.get(tabId)
        if (neighbour && !neighbour.flight)
          neighbour.point = { ...neighbourFrame(front.point, side), progress: 0 }
      }
    }
    for (const [place, tab] of [...this.#tabs.values()].entries()) tab.draw(this.#area, place)
    const isOverview = store.get(workspaceDestinationProvider) === 'overview'
    const progress = front?.isRaised || front?.flight ? front.point.progress : isOverview ? 1 : 0
    this.progress.set(progress)
    this.aside.set(lift && this.#isSideways ? lift.aside : 0)
    this.lifted.set(lift && !this.#isSideways ? lift.progress * liftDistance : 0)
    this.reveal.set(this.#revealAt(progress, front?.flight?.landing))
    const isSeen = this.reveal.value > 0 || isOverview
    if (isSeen !== store.get(isOverviewSeen)) store.set(isOverviewSeen, isSeen)
  }

  get #isSideways(): boolean {
    return (this.#drag ?? this.#return)?.isSideways ?? false
  }

  /** Behind a finger it appears late, on the way to a card soon, and it fades until the last moment. */
  #revealAt(progress: number, landing: Landing | undefined): number {
    const { isLeaving, isThere } = gestureProfileOf(store.get(windowSizeProvider))
    if (!landing) return clamped((progress - isLeaving) / (isThere - isLeaving))
    const { progress: start, reveal } = this.#departure
    const end = landing === 'card' ? 1 : 0
    const share = start === end ? 1 : clamped((progress - start) / (end - start))
    return reveal + (end - reveal) * (landing === 'card' ? clamped(share * 1.6) : share)
  }

  #publish(): void {
    const tabIds = [...this.#tabs.keys()]
    if (tabIds.join() !== store.get(stagedTabIds).join()) store.set(stagedTabIds, tabIds)
    const onCards = new Set(
      [...this.#tabs.values()].filter((tab) => tab.flight || !tab.isRaised).map(({ tabId }) => tabId),
    )
    const known = store.get(pagesOnCards)
    if (onCards.size !== known.size || [...onCards].some((id) => !known.has(id)))
      store.set(pagesOnCards, onCards)
  }
}

function clamped(share: number): number {
  return Math.min(Math.max(share, 0), 1)
}

function liftOf({ from, spring, elapsedMs }: Return): Lift {
  const left = 1 - clamped(spring.valueAt(elapsedMs))
  return { ...from, progress: from.progress * left, aside: from.aside * left }
}

export const stage = new Stage()

/** A page of our own is shown by its card itself. */
function hasWebPage(tabId: string): boolean {
  const tab = findTab(tabId)
  return !!tab && pageOf(tab.state) === 'webView' && tab.page !== undefined
}

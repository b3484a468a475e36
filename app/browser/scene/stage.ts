import { atom } from 'jotai'
import type { Rect } from '../../design/controls/chip_rects.ts'
import { AnimatedValue, onEachFrame, reducesMotion } from '../../design/motion/motion.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { bottomBar } from '../chrome/bottom_bar_controller.ts'
import { pageAreaProvider, windowSizeProvider } from '../chrome/page_area.ts'
import type { CardLook } from '../overview/cards/card_motion.ts'
import { cardFrame, onCardsMoved, placeOfCard, revealCard } from '../overview/overview_cards.ts'
import { presentationProvider, tabGesturePolicyProvider } from '../reader/presentation/presentation.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import {
  activateTab,
  activeTabIdProvider,
  type CommandResult,
  windowOfTab,
  workspaceGraphProvider,
} from '../workspace/workspace.ts'
import { type CardFrame, liftDistance, neighbourFrame, type Point, recededFrame } from './card_frame.ts'
import { createdTabs } from './created_tabs.ts'
import { Flight, type FlightPoint } from './flight.ts'
import type { Side } from './front_drag.ts'
import { FrontGesture, pointOf } from './front_gesture.ts'
import { OverviewReveal } from './overview_reveal.ts'
import { gestureProfileOf } from './release_rules.ts'
import { chosenDestination, isMoving, workspaceDestinationProvider } from './scene_state.ts'
import { hasWebPage, type StagedTab } from './staged_tab.ts'
import { StagedTabs } from './staged_tabs.ts'

const isOverviewSeen = atom(false)
/** Whether anything of the overview is to be seen, be it on the way in or out. */
export const isOverviewSeenProvider = atom((get) => get(isOverviewSeen))

/**
 * Where the tabs stand, and how they move. One frame loop places the live pages and what stands for them; it runs only
 * while something moves. Whatever happens around it, at its end the scene shows what the workspace says.
 */
class Stage {
  /** How far the tab in front is on its way to the overview. */
  readonly progress = new AnimatedValue(0)
  /** How far a finger has moved it to the side, or up, in pixels. */
  readonly aside = new AnimatedValue(0)
  readonly lifted = new AnimatedValue(0)
  /** How far the overview is to be seen. */
  readonly reveal = new AnimatedValue(0)
  /** The tab from which the person came to the overview. */
  leftTabId: string | undefined
  readonly #tabs = new StagedTabs()
  readonly #gesture = new FrontGesture()
  readonly #reveal = new OverviewReveal()
  #front: string | undefined
  #isNewInFront = false
  #recession = 0
  #stopFrames: (() => void) | undefined

  /** Once, before the first frame. */
  open(): void {
    store.sub(workspaceGraphProvider, () => this.#followWorkspace())
    store.sub(pageAreaProvider, () => this.#followArea())
    onCardsMoved(() => this.#followCards())
    // A tab that slept, or has just been restored, is in front before it has its page.
    addTabPageService(({ id }) => ({ onWebViewCreated: () => this.goOnIn(id) }))
    this.#followWorkspace()
  }

  /** The element in which the tab's own page is drawn, or what stands for its live one. */
  attach(tabId: string, surface: HTMLElement): () => void {
    const detach = this.#tabs.attach(tabId, surface)
    this.#draw()
    return detach
  }

  // What a person asks for.

  showOverview(): void {
    const isThere = store.get(workspaceDestinationProvider) === 'overview'
    if (!isThere || this.#gesture.isDragging) this.#flyToOverview()
  }

  openTab(tabId: string): Promise<CommandResult<void>> {
    const isInOverview = store.get(workspaceDestinationProvider) === 'overview'
    if (isInOverview || this.#tabs.get(tabId)?.flight) this.#flyToFront(tabId)
    return activateTab(tabId)
  }

  /** Whoever opens a page or comes back to it goes on there, unless they are typing something else. */
  giveKeyboard(): void {
    this.#isNewInFront = false
    const isTyping = document.activeElement?.matches('input, textarea')
    if (store.get(workspaceDestinationProvider) === 'overview' || isTyping) return
    // The workspace may not know yet which tab is in front.
    if (hasWebPage(this.#front)) findTab(this.#front ?? '')?.page?.focus()
    else store.get(presentationProvider).focus?.()
  }

  /** The tab has a page now. What it showed before, or the last tab, may still have the keyboard. */
  goOnIn(tabId: string): void {
    const isFree = document.activeElement?.matches('body, controlledframe')
    if (tabId === this.#front && isFree) this.giveKeyboard()
  }

  /** How far the page in front draws back behind what is about to cover it, from 0 to 1. */
  recede(recession: number): void {
    if (recession === this.#recession) return
    this.#recession = recession
    this.#followArea()
  }

  // What a finger does.

  /** The tab in flight at this place, and whether it is on its way into its card. */
  flyingAt(place: Point): { readonly tabId: string; readonly isLeaving: boolean } | undefined {
    const tab = this.#tabs.inFlightAt(place)
    return tab && { tabId: tab.tabId, isLeaving: tab.flight?.landing === 'card' }
  }

  /** Takes the tab in front, or one that it has caught in flight. */
  startDrag(caughtTabId = this.#front): void {
    const tab = this.#tabs.get(caughtTabId)
    if (!tab) return
    const window = store.get(windowSizeProvider)
    this.#front = tab.tabId
    if (tab.flight) {
      this.#gesture.catch(window, tab.point)
      tab.flight = undefined
      tab.isRaised = true
    } else {
      this.#gesture.take(window, this.#frontFrame)
      this.#stageNeighbours()
    }
    this.#start()
  }

  moveDrag(by: Point): void {
    const passed = this.#gesture.moveBy(by, new Set(this.#neighbours.keys()))
    if (passed !== undefined) this.#changeTo(passed)
  }

  /**
   * With the speed of the finger in pixels a second; without it, the finger was taken away. Answers whether the tab just
   * goes back to where it was.
   */
  endDrag(speed?: Point): boolean {
    // It may have moved since the last frame.
    this.#draw()
    const { release, velocity } = this.#gesture.release(new Set(this.#neighbours.keys()), speed) ?? {}
    if (release === 'overview') this.#flyToOverview(velocity)
    else if (release === 'front' && this.#front !== undefined) {
      this.#flyToFront(this.#front, velocity)
      void activateTab(this.#front)
    } else if (release === -1 || release === 1) this.#changeTo(release)
    return release === 'back'
  }

  // How tabs come and go.

  #flyToOverview(velocity?: readonly number[]): void {
    const front = this.#tabs.get(this.#front)
    const beside = [...this.#neighbours.values()].flatMap((tabId) => this.#tabs.get(tabId) ?? [])
    store.set(chosenDestination, 'overview')
    this.leftTabId = this.#front
    this.#gesture.end()
    if (front) {
      revealCard(front.tabId)
      this.#reveal.depart(front.point.progress)
      this.#flyToCard(front, velocity)
      // One that stood on its card already has moved along with the finger.
      for (const tab of beside) if (tab.isRaised || !tab.flight) this.#flyToCard(tab)
    }
    this.#start()
  }

  #flyToCard(tab: StagedTab, velocity = tab.flight?.velocity): void {
    const card = cardOf(tab.tabId)
    tab.isRaised = false
    if (card) tab.flight = new Flight(tab.point, card, 'card', velocity)
    else this.#tabs.remove(tab)
  }

  #flyToFront(tabId: string, thrown?: readonly number[]): void {
    const tab = this.#tabs.get(tabId) ?? this.#tabs.add(tabId, this.#startingPoint(tabId))
    this.#front = tabId
    this.#isNewInFront = true
    this.#gesture.end()
    this.#tabs.raise(tab)
    tab.flight = new Flight(tab.point, this.#frontFrame, 'front', thrown ?? tab.flight?.velocity)
    store.set(chosenDestination, 'fullscreen')
    this.#start()
  }

  /** A card in sight; what has none comes from below the window. */
  #startingPoint(tabId: string): FlightPoint {
    const { width, height } = store.get(windowSizeProvider)
    const card = cardOf(tabId) ?? { left: 0, top: height, width: width / 2, height: height / 2, radius: 0 }
    const isInOverview = store.get(workspaceDestinationProvider) === 'overview'
    const isInSight =
      isInOverview &&
      card.top < height &&
      card.top + card.height > 0 &&
      card.left < width &&
      card.left + card.width > 0
    const below = { left: (width - card.width) / 2, top: height }
    return { ...card, ...(!isInSight && below), progress: isInOverview ? 1 : 0 }
  }

  /** The neighbour is the tab in front from now on. */
  #changeTo(side: Side): void {
    const tabId = this.#neighbours.get(side)
    if (tabId === undefined) return
    this.#front = tabId
    const front = this.#tabs.get(tabId)
    if (front) front.isLive = true
    this.#stageNeighbours()
    void activateTab(tabId)
  }

  get #neighbours(): ReadonlyMap<Side, string> {
    if (!store.get(tabGesturePolicyProvider).hasNeighbours) return new Map()
    const { tabIds = [] } = windowOfTab(store.get(workspaceGraphProvider), this.#front ?? '') ?? {}
    const at = tabIds.indexOf(this.#front ?? '')
    const sides = ([-1, 1] as const).flatMap((side) => {
      const tabId = tabIds[at + side]
      return tabId === undefined ? [] : [[side, tabId] as const]
    })
    return new Map(sides)
  }

  /** Those further away are out of sight. */
  #stageNeighbours(): void {
    const neighbours = this.#neighbours
    const near = new Set([this.#front, ...neighbours.values()])
    for (const tab of this.#tabs.all) if (!near.has(tab.tabId) && !tab.flight) this.#tabs.remove(tab)
    for (const [side, tabId] of neighbours) {
      if (this.#tabs.get(tabId)) continue
      const tab = this.#tabs.add(tabId, { ...neighbourFrame(this.#frontFrame, side), progress: 0 })
      tab.isLive = findTab(tabId)?.state.picture === undefined
    }
    this.#tabs.publish()
  }

  /** Beside the tab in front too: its picture is of no use. */
  showLivePage(tabId: string): void {
    const tab = this.#tabs.get(tabId)
    if (!tab || tab.isLive) return
    tab.isLive = true
    this.#draw()
  }

  /** As if it had landed there. */
  putOnCard(tabId: string): void {
    const card = cardOf(tabId)
    const isInOverview = store.get(workspaceDestinationProvider) === 'overview'
    if (!card || !isInOverview || !hasWebPage(tabId) || this.#tabs.get(tabId)) return
    this.#tabs.add(tabId, { ...card, progress: 1 }).isRaised = false
    this.#tabs.publish()
    this.#draw()
  }

  /** A live page that has landed stays on its card until the card has its picture. */
  releaseFromCard(tabId: string): void {
    const tab = this.#tabs.get(tabId)
    if (!tab || tab.isRaised || tab.flight) return
    this.#tabs.remove(tab)
    this.#tabs.publish()
  }

  moveOnCard(tabId: string, look: CardLook): void {
    const tab = this.#tabs.get(tabId)
    if (!tab) return
    tab.cardLook = look
    if (!this.#stopFrames) this.#draw()
  }

  // What happens around the scene.

  #followWorkspace(): void {
    const { windows } = store.get(workspaceGraphProvider)
    const tabIds = new Set(windows.flatMap((window) => window.tabIds))
    createdTabs.follow(tabIds)
    for (const tab of this.#tabs.all) if (!tabIds.has(tab.tabId)) this.#tabs.remove(tab)
    const active = store.get(activeTabIdProvider)
    if (active !== this.#front && active !== undefined && createdTabs.take(active) && this.#isFlown())
      this.#flyToFront(active)
    else if (active !== this.#front) this.#cutTo(active)
    else this.#tabs.publish()
  }

  /** Beside a strip of tabs a new one is there at once, like each that is chosen there. */
  #isFlown(): boolean {
    return !store.get(desktopLayoutProvider) || store.get(workspaceDestinationProvider) === 'overview'
  }

  /** The tab is in front, without a flight. */
  #cutTo(tabId: string | undefined): void {
    this.#front = tabId
    this.#isNewInFront = true
    this.#gesture.end()
    this.#showResult()
  }

  #followArea(): void {
    for (const tab of this.#tabs.all) this.#retarget(tab)
    if (!this.#stopFrames) this.#showResult()
  }

  #followCards(): void {
    for (const tab of this.#tabs.all) if (!tab.isRaised) this.#retarget(tab)
    if (!this.#stopFrames) this.#draw()
  }

  /** What a tab flies to, or stands on, is elsewhere now. */
  #retarget(tab: StagedTab): void {
    const { flight } = tab
    const target = tab.isRaised ? this.#frontFrame : cardOf(tab.tabId)
    if (!target) this.#tabs.remove(tab)
    else if (flight) tab.flight = flight.follow(target)
    else if (!tab.isRaised) tab.point = { ...target, progress: 1 }
  }

  /** Only what is to be seen stays. */
  #showResult(): void {
    const isInFront = store.get(workspaceDestinationProvider) === 'fullscreen'
    if (isInFront && this.#front !== undefined) {
      const point = { ...this.#frontFrame, progress: 0 }
      const front = this.#tabs.get(this.#front) ?? this.#tabs.add(this.#front, point)
      front.point = point
      front.isLive = true
    }
    for (const tab of this.#tabs.all) {
      // A card shows a picture by itself.
      const stays = isInFront
        ? tab.tabId === this.#front
        : !tab.isRaised && (tab.flight || (tab.isLive && hasWebPage(tab.tabId)))
      if (!stays) this.#tabs.remove(tab)
    }
    this.#tabs.publish()
    this.#draw()
    // A page that is out of sight anyway may get its new height.
    if (!isInFront) bottomBar.settle('expanded', 'instant')
    else if (this.#isNewInFront) this.giveKeyboard()
  }

  // The frame loop.

  get #area(): Rect {
    return store.get(pageAreaProvider)
  }

  get #frontFrame(): CardFrame {
    return recededFrame(this.#area, this.#recession)
  }

  #start(): void {
    this.#tabs.publish()
    if (this.#stopFrames) return
    store.set(isMoving, true)
    this.#stopFrames = onEachFrame((sinceLastFrameMs) => this.#advance(sinceLastFrameMs))
  }

  #advance(durationMs: number): void {
    const isAtOnce = reducesMotion()
    this.#gesture.advance(durationMs, isAtOnce)
    for (const tab of this.#tabs.all) tab.advance(durationMs, isAtOnce)
    if (this.#gesture.isActive || this.#tabs.all.some(({ flight }) => flight)) {
      this.#draw()
      return
    }
    this.#stopFrames?.()
    this.#stopFrames = undefined
    this.#showResult()
    store.set(isMoving, false)
  }

  #draw(): void {
    const front = this.#tabs.get(this.#front)
    const { lift, isSideways } = this.#gesture
    if (front && lift) {
      front.point = pointOf(lift)
      for (const [side, tabId] of this.#neighbours) {
        const neighbour = this.#tabs.get(tabId)
        if (neighbour && !neighbour.flight)
          neighbour.point = { ...neighbourFrame(front.point, side), progress: 0 }
      }
    }
    this.#tabs.draw(this.#area)
    const isOverview = store.get(workspaceDestinationProvider) === 'overview'
    const progress = front ? front.point.progress : isOverview ? 1 : 0
    this.progress.set(progress)
    this.aside.set(lift && isSideways ? lift.aside : 0)
    this.lifted.set(lift && !isSideways ? lift.progress * liftDistance : 0)
    const profile = gestureProfileOf(store.get(windowSizeProvider))
    const isFromOverview = front?.flight !== undefined && (isOverview || this.reveal.value > 0)
    this.reveal.set(this.#reveal.follow(progress, isFromOverview, profile))
    const isSeen = this.reveal.value > 0 || isOverview
    if (isSeen !== store.get(isOverviewSeen)) store.set(isOverviewSeen, isSeen)
  }
}

export const stage = new Stage()

function cardOf(tabId: string): CardFrame | undefined {
  const place = placeOfCard(tabId)
  return place && { ...place, radius: cardFrame.radius }
}

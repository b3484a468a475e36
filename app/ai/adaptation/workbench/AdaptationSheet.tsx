import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { bottomBar } from '../../../browser/chrome/bottom_bar_controller.ts'
import { bottomBarHeights, windowSizeProvider } from '../../../browser/chrome/page_area.ts'
import { useTabSwipe } from '../../../browser/chrome/use_tab_swipe.ts'
import { stage } from '../../../browser/scene/stage.ts'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import {
  type Animated,
  easeOutCubic,
  useAnimatedValue,
  useFlagMotion,
  useMotionStyle,
  useWhile,
} from '../../../design/motion/motion.ts'
import { softKeyboardHeightProvider } from '../../../design/overlays/soft_keyboard.ts'
import { followDrag } from '../../../design/press/follow_drag.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { useAdaptationOf } from '../use_adaptation_of.ts'
import { AdaptationContent } from './AdaptationContent.tsx'
import { AdaptationHeader } from './AdaptationHeader.tsx'
import styles from './AdaptationSheet.module.css'
import { isActive, statusOf, type WebpageAdaptationEntry } from './adaptation_entry.ts'
import { pastHalf, restAfter, SheetShape } from './sheet_shape.ts'
import { useStatusLines } from './status_line.ts'
import {
  adaptationWorkbenchProvider,
  currentAdaptationProvider,
  dismissPill,
  openWorkbench,
  setExpansion,
} from './workbench.ts'

const spring = { bounce: 0.22, durationMs: 420 }
const presence = { durationMs: 220, offDurationMs: 180, entersFromOff: true }
const atOnce = { durationMs: 0 }
const abovePage = 10
const pillUntil = 0.18
const headHeight = 60

/** Above the bar at the bottom, wherever that is. */
const pillBottom = () =>
  bottomBarHeights.expanded -
  (bottomBarHeights.expanded - bottomBarHeights.minimized) * bottomBar.progress.value +
  abovePage

/** On a phone: a pill over the page, which is drawn up to a sheet. While a finger changes the tab, pills go with theirs. */
export function AdaptationSheet() {
  const { neighbourId } = useTabSwipe(useAtomValue(activeTabIdProvider))
  const { expansion } = useAtomValue(adaptationWorkbenchProvider)
  return (
    <>
      <SheetInFront />
      {neighbourId !== undefined && expansion === 0 && <IncomingPill tabId={neighbourId} />}
    </>
  )
}

function IncomingPill({ tabId }: { readonly tabId: string }) {
  const entry = useAdaptationOf(tabId)
  const { lookOf } = useTabSwipe(useAtomValue(activeTabIdProvider))
  const pill = useMotionStyle([stage.aside, bottomBar.progress], (aside) => {
    const { opacity, x, scale } = lookOf('incoming', aside)
    return { bottom: `${pillBottom()}px`, opacity, scale, translate: `${x}px` }
  })
  if (!entry || !isActive(entry)) return null
  return (
    <div
      ref={pill}
      className={`${styles.sheet} ${styles.incoming}`}
      data-pill
      data-status={statusOf(entry)}
      data-testid="adaptation-incoming-capsule"
      aria-hidden
    >
      <AdaptationHeader entry={entry} isPill />
    </div>
  )
}

function SheetInFront() {
  const entry = useAtomValue(currentAdaptationProvider)
  const { expansion } = useAtomValue(adaptationWorkbenchProvider)
  const isThere = entry !== undefined && (expansion > 0 || isActive(entry))
  // A pill that has come with its tab doesn't come once more.
  const comesWithTab = stage.aside.value !== 0
  const shown = useFlagMotion(isThere, comesWithTab ? atOnce : presence)
  const isSeen = useWhile(shown, (value) => value > 0) || isThere
  // On its way out it is what it was.
  const [last, setLast] = useState(entry)
  if (isThere && entry !== last) setLast(entry)
  const seen = isThere ? entry : last
  if (!isSeen || !seen) return null
  return <Sheet key={seen.key.tabId + seen.key.siteHost} entry={seen} expansion={expansion} shown={shown} />
}

interface SheetProps {
  readonly entry: WebpageAdaptationEntry
  readonly expansion: number
  /** 0 before the pill comes and when it has gone. */
  readonly shown: Animated
}

function Sheet({ entry, expansion, shown }: SheetProps) {
  const texts = useTexts()
  const { adaptWebpage } = texts.browser.pageMenu.actions
  const openLabel = `${useStatusLines(entry).status}, ${texts.browser.adaptationWorkbench.expand}`
  const { height } = useAtomValue(windowSizeProvider)
  const keyboard = useAtomValue(softKeyboardHeightProvider)
  const position = useAnimatedValue(0)
  const { lookOf } = useTabSwipe(entry.key.tabId)
  const isPill = useWhile(position, (value) => value < pillUntil)
  const isDragged = useRef(false)
  const handle = useRef<HTMLDivElement>(null)

  const shapeNow = () =>
    new SheetShape({
      height,
      keyboard,
      safeBottom: 0,
      pillBottom: pillBottom(),
    })
  const sheet = useMotionStyle(
    [position, shown, stage.progress, stage.aside, bottomBar.progress],
    (value, presence, lifted, aside) => {
      const swiped = lookOf('own', aside)
      const { height: sheetHeight, bottom, margin, radius, open } = shapeNow().at(value)
      const seen = open + (1 - open) * presence * Math.max(1 - lifted * 3, 0) * swiped.opacity
      const gone = (1 - presence) * (1 - open)
      return {
        height: `${sheetHeight}px`,
        bottom: `${bottom}px`,
        left: `${margin}px`,
        right: `${margin}px`,
        borderRadius: `${radius}px`,
        opacity: seen,
        scale: open === 1 ? 'none' : (1 - 0.08 * gone) * swiped.scale,
        translate: entry.isDismissed ? `${-36 * gone}px` : `${swiped.x * (1 - open)}px ${10 * gone}px`,
      }
    },
  )
  // Only what changes hears of it: everything that was said would be styled anew in each frame.
  const head = useMotionStyle([position], (value) => ({ '--open': shapeNow().at(value).open }))
  const body = useMotionStyle([position], (value) => {
    const { height: sheetHeight, margin } = shapeNow().at(value)
    return {
      left: `${-margin}px`,
      right: `${-margin}px`,
      height: `${Math.max(sheetHeight, shapeNow().halfHeight) - headHeight}px`,
      opacity: Math.min(Math.max((value - pillUntil) / 0.27, 0), 1),
    }
  })

  // Beside half a sheet people look at the page. Only one that goes on to cover it makes it give way.
  useEffect(() => {
    const end = position.subscribe((value) => stage.recede(easeOutCubic(pastHalf(value))))
    return () => {
      end()
      stage.recede(0)
    }
  }, [position])

  const followExpansion = useEffectEvent(() => {
    if (!isDragged.current && position.value !== expansion) void position.springTo(expansion, spring)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever somebody opens or closes it
  useEffect(() => followExpansion(), [expansion])

  const open = () => openWorkbench(entry.key.tabId, entry.pageUrl)
  const drag = useEffectEvent(() => ({
    canStart: () => true,
    start() {
      isDragged.current = true
      position.stop()
    },
    moveBy: (pixels: number) => position.set(shapeNow().moved(position.value, pixels)),
    end: (pixelsPerSecond: number) => release(pixelsPerSecond),
    cancel: () => release(0),
  }))
  const release = (pixelsPerSecond: number) => {
    isDragged.current = false
    const end = restAfter(position.value, pixelsPerSecond)
    const velocity = shapeNow().speedAt(position.value, pixelsPerSecond)
    setExpansion(end)
    void position.springTo(end, { ...spring, velocity })
    if (end === 0 && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }
  const swipe = useEffectEvent(() => ({
    canStart: () => position.value < pillUntil,
    start() {},
    moveBy() {},
    end: (pixelsPerSecond: number) => pixelsPerSecond < 0 && dismissPill(entry.key),
    cancel() {},
  }))
  useEffect(() => {
    const box = handle.current
    if (!box) return
    const ends = [followDrag(box, 'y', () => drag()), followDrag(box, 'x', () => swipe())]
    return () => {
      for (const end of ends) end()
    }
  }, [])
  return (
    <section
      ref={sheet}
      className={styles.sheet}
      aria-label={adaptWebpage}
      data-pill={isPill}
      data-status={statusOf(entry)}
      data-testid="webpage-adaptation-mobile-sheet"
    >
      <div className={styles.surface} data-testid="adaptation-workbench-surface">
        <div
          ref={(element) => {
            handle.current = element
            head(element)
          }}
          className={styles.handle}
          data-testid="webpage-adaptation-drag-handle"
        >
          <AdaptationHeader entry={entry} isPill={isPill} />
          {isPill && <button type="button" className={styles.opener} aria-label={openLabel} onClick={open} />}
        </div>
        <div ref={body} className={styles.body} inert={isPill}>
          <AdaptationContent entry={entry} />
        </div>
      </div>
    </section>
  )
}

import { useAtomValue } from 'jotai'
import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { glassModalStackProvider } from '../../design/overlays/overlay_stack.ts'
import { barsGiveWayProvider } from '../chrome/page_area.ts'
import { areBarsCalledByFingerProvider } from './bars_called_by_finger.ts'
import styles from './Scene.module.css'

/** Where they give way to the page, they come when the mouse rests at their edge, a finger presses there, or the keyboard is in them. */
export function SceneBars({
  isInert,
  children,
}: {
  readonly isInert: boolean
  readonly children: ReactNode
}) {
  const bars = useRef<HTMLDivElement>(null)
  const giveWay = useAtomValue(barsGiveWayProvider)
  const isPointed = useIsPointed(bars, giveWay)
  const isWanted = useAtomValue(areBarsCalledByFingerProvider) || isPointed
  const isCovered = useAtomValue(glassModalStackProvider).length > 0
  const [isCalled, setCalled] = useState(false)
  // The pointer leaves them for a menu of theirs, too.
  if (!isCovered && isCalled !== isWanted) setCalled(isWanted)
  return (
    <div
      ref={bars}
      className={styles.bars}
      data-bars
      data-away={giveWay ? !isCalled : undefined}
      inert={isInert}
    >
      {children}
    </div>
  )
}

const restMs = 150

/** Whether the pointer rests there, as long as somebody wants to know. */
function useIsPointed(place: RefObject<HTMLElement | null>, isAsked: boolean): boolean {
  const [isPointed, setPointed] = useState(false)
  useEffect(() => {
    if (!isAsked) return
    const ending = new AbortController()
    const { signal } = ending
    let [isThere, isSettled] = [false, false]
    let timer: ReturnType<typeof setTimeout> | undefined
    const settle = (isNowThere: boolean) => {
      if (isThere === isNowThere) return
      isThere = isNowThere
      clearTimeout(timer)
      timer = setTimeout(() => {
        isSettled = isThere
        setPointed(isThere)
      }, restMs)
    }
    const follow = ({ target, type }: PointerEvent) => {
      const isOnPlace = place.current?.contains(target as Node) ?? false
      // What comes below a pointer that doesn't move hasn't been looked for, unless it takes the place of another part.
      if (type === 'pointermove' || !isOnPlace || isSettled) settle(isOnPlace)
    }
    for (const name of ['pointermove', 'pointerover'] as const) addEventListener(name, follow, { signal })
    document.documentElement.addEventListener('pointerleave', () => settle(false), { signal })
    return () => {
      ending.abort()
      clearTimeout(timer)
      setPointed(false)
    }
  }, [place, isAsked])
  return isPointed
}

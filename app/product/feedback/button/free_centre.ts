import { atom, useAtomValue } from 'jotai'
import { type RefObject, useEffect, useState } from 'react'
import { isSceneAtRestProvider, workspaceDestinationProvider } from '../../../browser/scene/scene_state.ts'
import { pageOf, shownUrl } from '../../../browser/tabs/tab_state.ts'
import { activeTabProvider, activeWindowProvider } from '../../../browser/workspace/workspace.ts'
import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { buttonSize } from './button_place.ts'

const pressable = [
  'a[href], button, input, select, textarea, summary, label, [contenteditable]',
  ...['button', 'link', 'tab', 'switch', 'slider', 'option', 'menuitem'].map((role) => `[role="${role}"]`),
].join()

/** Where the person has the button, and how far it may go from there. */
interface WantedPlace {
  readonly centre: number
  readonly isLeft: boolean
  readonly width: number
  readonly clamp: (centre: number) => number
}

const step = 8
const farthest = 240

/** What is seen behind the button. All web pages are one: nobody knows what can be pressed in them. */
const screenProvider = atom((get) => {
  if (get(workspaceDestinationProvider) === 'overview') return `overview ${get(activeWindowProvider)?.id}`
  const tab = get(activeTabProvider)
  const isOurs = tab && (pageOf(tab) !== 'webView' || tab.error !== undefined)
  return isOurs ? `${tab.tab.id} ${shownUrl(tab)}` : 'web'
})

/**
 * The nearest place at the edge where the button covers nothing that can be pressed; none when there is none. On one and
 * the same screen it only ever gives way: it would jump to and fro while somebody scrolls.
 */
export function useFreeCentre(
  button: RefObject<HTMLElement | null>,
  { centre, isLeft, width, clamp }: WantedPlace,
): number | undefined {
  const screen = useAtomValue(screenProvider)
  const isAtRest = useAtomValue(isSceneAtRestProvider)
  const [found, setFound] = useState<{ readonly from: string; readonly centre: number | undefined }>()
  const from = [centre, isLeft, width].join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `clamp` is another one each time
  useEffect(() => {
    if (!isAtRest) return
    let latest: number | undefined = centre
    const look = () => {
      const own = button.current
      // A menu lies over the button, and not below it.
      if (latest === undefined || !own || glassModalStack.entries.length > 0) return
      const left = isLeft ? 0 : width - buttonSize.collapsed
      latest = nearest(latest, clamp).find((each) => isFree(own, left, each))
      setFound({ from, centre: latest })
    }
    const first = setTimeout(look)
    let due: typeof first | undefined
    const lookSoon = () => {
      clearTimeout(due)
      due = setTimeout(look, 150)
    }
    const observer = new MutationObserver(lookSoon)
    observer.observe(document.body, { childList: true, subtree: true })
    addEventListener('scroll', lookSoon, { capture: true, passive: true })
    return () => {
      clearTimeout(first)
      clearTimeout(due)
      observer.disconnect()
      removeEventListener('scroll', lookSoon, { capture: true })
    }
  }, [screen, from, isAtRest, button])
  // On the next screen it stays until it has looked there: each new tab would make it blink.
  return found?.from === from ? found.centre : undefined
}

function nearest(centre: number, clamp: (centre: number) => number): readonly number[] {
  const distances = Array.from({ length: farthest / step }, (_, index) => (index + 1) * step)
  return [centre, ...distances.flatMap((distance) => [centre - distance, centre + distance])].map(clamp)
}

function isFree(own: HTMLElement, left: number, centre: number): boolean {
  const { collapsed: width, height } = buttonSize
  for (const x of [left + 2, left + width / 2, left + width - 2]) {
    for (const y of [centre - height / 2 + 1, centre, centre + height / 2 - 1]) {
      const below = document.elementsFromPoint(x, y).find((each) => !own.contains(each))
      if (below?.closest(pressable)) return false
    }
  }
  return true
}

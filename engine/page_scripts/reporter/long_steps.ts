import { longest } from '../../../protocol/page_lengths.ts'

/** For each moment that such a step has taken, so many pass before the next one. */
const restsForEach = 4
let restsUntilMs = 0

/**
 * A step within the page to an endless address holds up the whole engine, the longer the more. As the engine drops
 * steps that are too many, we drop those that would leave no time for anything else.
 */
export function dropLongSteps(event: NavigateEvent): void {
  const { sameDocument, url } = event.destination
  if (!sameDocument || !event.cancelable || url.length <= longest.storedAddress) return
  const beganAtMs = performance.now()
  if (beganAtMs < restsUntilMs) {
    event.preventDefault()
    return
  }
  const rest = () => {
    const endedAtMs = performance.now()
    // The page may have given up the step, and this is another one.
    if (location.href === url) restsUntilMs = endedAtMs + (endedAtMs - beganAtMs) * restsForEach
  }
  navigation.addEventListener('currententrychange', rest, { once: true })
}

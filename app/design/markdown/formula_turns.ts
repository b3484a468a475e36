/** What a frame has time for. */
const mostInFrame = 8

const waiting = new Set<() => void>()
const farAway = new Map<Element, () => void>()
let room = mostInFrame
let observer: IntersectionObserver | undefined

/**
 * A text with hundreds of formulas can be read at once: its first ones are drawn with it, and each of the others as it
 * comes near what is seen. The answered function takes a drawing back that has not come about.
 */
export function drawInTurn(place: Element, draw: () => void): () => void {
  if (room > 0) take(draw)
  else {
    farAway.set(place, draw)
    nearness().observe(place)
  }
  return () => {
    waiting.delete(draw)
    if (farAway.delete(place)) nearness().unobserve(place)
  }
}

function take(draw: () => void): void {
  if (room === mostInFrame) requestAnimationFrame(goOn)
  room--
  draw()
}

function goOn(): void {
  room = mostInFrame
  for (const draw of waiting) {
    if (room === 0) return
    waiting.delete(draw)
    take(draw)
  }
}

function nearness(): IntersectionObserver {
  // Also within whatever scrolls.
  observer ??= new IntersectionObserver(drawNear, { rootMargin: '100%', scrollMargin: '100%' })
  return observer
}

function drawNear(seen: readonly IntersectionObserverEntry[]): void {
  for (const { isIntersecting, target } of seen) {
    const draw = farAway.get(target)
    if (!isIntersecting || !draw) continue
    farAway.delete(target)
    nearness().unobserve(target)
    if (room > 0) take(draw)
    else waiting.add(draw)
  }
}

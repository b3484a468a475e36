import { PointerVelocity } from '../../../design/motion/motion.ts'
import { keepTouchWhile } from '../../../design/press/keep_touch.ts'
import { swallowClick } from '../../../design/press/swallow_click.ts'
import type { PageTurner } from './page_turner.ts'

/** A press that moves less is a tap. */
const slop = 8
/** In pixels a second; slower, the leaf falls to the nearer side. */
const flickSpeed = 250
/** So much of the book's width turns a leaf without a flick. */
const turningShare = 0.2
const wheelStep = 60
/** A touchpad goes on rolling for a while after its fingers have left: only so often does it turn a page. */
const wheelRestMs = 400

interface Turning {
  readonly turner: PageTurner
  readonly isRightToLeft: boolean
  /** The spread on that side, where there is one. */
  readonly neighbour: (by: 1 | -1) => number | undefined
  readonly turnBy: (by: 1 | -1) => void
}

/** A finger takes the leaf along, a mouse does so beside the text, where it marks no words. A wheel turns one after the other. */
export function followPageDrag(book: HTMLElement, turning: Turning): () => void {
  const { turner, isRightToLeft, neighbour, turnBy } = turning
  const listening = new AbortController()
  let press: { id: number; x: number; y: number; side?: 1 | -1; velocity: PointerVelocity } | undefined
  let letTouchGo = () => {}

  const down = (event: PointerEvent) => {
    if (event.button !== 0 || !event.isPrimary || marksWords(event)) return
    letTouchGo()
    letTouchGo = keepTouchWhile(() => press?.side !== undefined)
    press = { id: event.pointerId, x: event.clientX, y: event.clientY, velocity: new PointerVelocity() }
    press.velocity.add(event.clientX, event.clientY, event.timeStamp)
  }
  const move = (event: PointerEvent) => {
    if (press?.id !== event.pointerId) return
    press.velocity.add(event.clientX, event.clientY, event.timeStamp)
    const moved = (event.clientX - press.x) * (isRightToLeft ? -1 : 1)
    if (press.side === undefined) {
      if (Math.abs(moved) < slop || Math.abs(moved) < Math.abs(event.clientY - press.y)) return
      if (turner.isTurning) turner.finish()
      const side = moved < 0 ? 1 : -1
      const target = neighbour(side)
      if (target === undefined) return
      press.side = side
      book.setPointerCapture(press.id)
      turner.begin(target)
    }
    turner.drag(-moved * press.side)
  }
  const up = (event: PointerEvent) => {
    if (press?.id !== event.pointerId) return
    const { side, x, velocity } = press
    press = undefined
    letTouchGo()
    if (side === undefined) return
    swallowClick()
    const direction = isRightToLeft ? side : -side
    const speed = velocity.at(event.timeStamp).x * direction
    const share = ((event.clientX - x) * direction) / book.clientWidth
    const isFlick = Math.abs(speed) > flickSpeed
    const isTurned = event.type === 'pointerup' && (isFlick ? speed > 0 : share > turningShare)
    void turner.release(isTurned)
  }

  let rolled = 0
  let turnedAt = Number.NEGATIVE_INFINITY
  const wheel = ({ deltaX, deltaY, deltaMode, ctrlKey, timeStamp }: WheelEvent) => {
    if (ctrlKey || timeStamp - turnedAt < wheelRestMs) return
    const isAside = Math.abs(deltaX) > Math.abs(deltaY)
    const delta = isAside ? (isRightToLeft ? -deltaX : deltaX) : deltaY
    rolled += deltaMode === WheelEvent.DOM_DELTA_PIXEL ? delta : delta * wheelStep
    if (Math.abs(rolled) < wheelStep) return
    turnBy(rolled > 0 ? 1 : -1)
    rolled = 0
    turnedAt = timeStamp
  }

  const { signal } = listening
  book.addEventListener('pointerdown', down, { signal })
  book.addEventListener('pointermove', move, { signal })
  book.addEventListener('pointerup', up, { signal })
  book.addEventListener('pointercancel', up, { signal })
  book.addEventListener('wheel', wheel, { signal, passive: true })
  return () => {
    letTouchGo()
    listening.abort()
  }
}

function marksWords({ pointerType, target }: PointerEvent): boolean {
  return (
    pointerType === 'mouse' && target instanceof Element && getComputedStyle(target).userSelect === 'text'
  )
}

import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { reducesMotion } from '../../../design/motion/motion.ts'
import type { TextbookDeckEntry } from './open_textbooks.tsx'
import { TextbookDetailCard } from './TextbookDetailCard.tsx'
import styles from './TextbookDetailsPage.module.css'

interface TextbookDetailsPageProps {
  readonly entries: readonly TextbookDeckEntry[]
  readonly initialIndex: number
}

/** Cards that somebody may see before a swipe has ended. */
const neighbours = 2

/** A deck of large cards, one for each book. The next ones look in from the sides. */
export function TextbookDetailsPage({ entries, initialIndex }: TextbookDetailsPageProps) {
  const [current, setCurrent] = useState(initialIndex)
  const deck = useRef<HTMLDivElement>(null)
  const shown = useRef(initialIndex)

  useLayoutEffect(() => {
    const element = deck.current as HTMLDivElement
    const cards = [...element.children] as HTMLElement[]
    const stride = () => (cards[1]?.offsetLeft ?? 1) - (cards[0]?.offsetLeft ?? 0)
    const follow = () => {
      const page = element.scrollLeft / stride()
      for (const [at, card] of cards.entries())
        card.style.setProperty('--distance', `${Math.min(Math.abs(page - at), 1)}`)
      shown.current = Math.round(page)
      setCurrent(shown.current)
    }
    // In a window of another width the same card stays in the middle.
    const resizing = new ResizeObserver(() => {
      element.scrollLeft = shown.current * stride()
      follow()
    })
    resizing.observe(element)
    element.addEventListener('scroll', follow, { passive: true })
    return () => {
      resizing.disconnect()
      element.removeEventListener('scroll', follow)
    }
  }, [])

  const show = (index: number) =>
    deck.current?.children[index]?.scrollIntoView({
      inline: 'center',
      block: 'nearest',
      behavior: reducesMotion() ? 'instant' : 'smooth',
    })
  const turn = useEffectEvent(({ key }: KeyboardEvent) => {
    const step = key === 'ArrowRight' ? 1 : key === 'ArrowLeft' ? -1 : 0
    if (step && !deck.current?.closest('[inert]')) show(current + step)
  })
  useEffect(() => {
    // Not on the deck: the card that had the focus can't keep it.
    const listen = (event: KeyboardEvent) => turn(event)
    addEventListener('keydown', listen)
    return () => removeEventListener('keydown', listen)
  }, [])

  return (
    <div className={styles.page} data-scheme="dark" data-testid="textbook-details">
      <div ref={deck} className={styles.deck} data-testid="课本详情切换卡组">
        {entries.map((entry, at) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: arrow keys turn to the other cards
          // biome-ignore lint/a11y/noStaticElementInteractions: a press only brings the card nearer
          <div key={entry.bookId} className={styles.place} onClick={() => at !== current && show(at)}>
            <div className={styles.card} inert={at !== current}>
              {Math.abs(at - current) <= neighbours && <TextbookDetailCard entry={entry} />}
            </div>
          </div>
        ))}
      </div>
    </div>
  )
}

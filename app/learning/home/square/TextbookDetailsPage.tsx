import { useLayoutEffect, useRef, useState } from 'react'
import type { TextbookDeckEntry } from './open_textbooks.tsx'
import { TextbookDetailCard } from './TextbookDetailCard.tsx'
import styles from './TextbookDetailsPage.module.css'

interface TextbookDetailsPageProps {
  readonly entries: readonly TextbookDeckEntry[]
  readonly initialIndex: number
}

/** A deck of large cards, one for each book. Its neighbours look in from the sides. */
export function TextbookDetailsPage({ entries, initialIndex }: TextbookDetailsPageProps) {
  const [current, setCurrent] = useState(initialIndex)
  const deck = useRef<HTMLDivElement>(null)
  const shown = useRef(initialIndex)

  useLayoutEffect(() => {
    const element = deck.current as HTMLDivElement
    const cards = [...element.children] as HTMLElement[]
    const stride = () => (cards[1]?.offsetLeft ?? 1) - (cards[0]?.offsetLeft ?? 0)
    const follow = () => {
      const page = cards.length > 1 ? element.scrollLeft / stride() : 0
      for (const [at, card] of cards.entries())
        card.style.setProperty('--distance', `${Math.min(Math.abs(page - at), 1)}`)
      shown.current = Math.round(page)
      setCurrent(shown.current)
    }
    const stay = () => {
      element.scrollLeft = shown.current * stride()
      follow()
    }
    const resizing = new ResizeObserver(stay)
    resizing.observe(element)
    element.addEventListener('scroll', follow, { passive: true })
    return () => {
      resizing.disconnect()
      element.removeEventListener('scroll', follow)
    }
  }, [])
  const show = (index: number) =>
    deck.current?.children[index]?.scrollIntoView({ inline: 'center', block: 'nearest', behavior: 'smooth' })

  return (
    <div className={styles.page} data-scheme="dark" data-testid="textbook-details">
      <div ref={deck} className={styles.deck} data-testid="课本详情切换卡组">
        {entries.map((entry, at) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: whoever uses keys comes to each card by Tab
          // biome-ignore lint/a11y/noStaticElementInteractions: a press only brings the card nearer
          <div key={entry.bookId} className={styles.place} onClick={() => at !== current && show(at)}>
            <div className={styles.card} inert={at !== current}>
              <TextbookDetailCard entry={entry} />
            </div>
          </div>
        ))}
      </div>
    </div>
  )
}

import { Check, Repeat2 } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { BlockAnswer, type RecallRating } from '../../../../protocol/learning/blocks.ts'
import type { ValueOf } from '../../../../protocol/wire/wire.ts'
import { playAnimation } from '../../../design/motion/motion.ts'
import { GlassToneChip } from '../../../design/pieces/GlassToneChip.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { BridgeLine, SerifText, SerifTitle, StateTag } from './block_parts.tsx'
import styles from './Flashcard.module.css'

interface FlashcardDraft {
  readonly isFlipped: boolean
  /** The first time. */
  readonly flippedAtMs?: number
  readonly rating?: ValueOf<typeof RecallRating>
}

export const flashcardRecall: BlockKind<'flashcardRecall', FlashcardDraft> = {
  start: () => ({ isFlipped: false }),
  answer: ({ rating, flippedAtMs = 0 }) => rating && BlockAnswer.of.flashcardRecall({ rating, flippedAtMs }),
  View: Flashcard,
}

/** Remember first, then turn it over and say how well it went. */
function Flashcard({
  content: { prompt, recallCue, answer, keyPoints },
  draft: { isFlipped, flippedAtMs, rating },
  change,
  record,
  elapsedMs,
  isLocked,
}: BlockViewProps<'flashcardRecall', FlashcardDraft>) {
  const texts = useTexts().sectionStudy
  const card = useTurn(isFlipped)
  const flip = () => {
    const atMs = flippedAtMs ?? elapsedMs()
    record('flipCard', { at_ms: atMs })
    change({ isFlipped: !isFlipped, flippedAtMs: atMs })
  }
  const ratings = [
    ['recalled', texts.cameEasily],
    ['partial', texts.hazy],
    ['missed', texts.didNotCome],
  ] as const
  return (
    <>
      <div className={styles.space}>
        <PressableBox
          ref={card}
          className={styles.card}
          borderRadius={20}
          onTap={flip}
          data-testid="card-flip"
        >
          {isFlipped ? (
            <>
              <StateTag tint="sage">{texts.cardBack}</StateTag>
              {answer.split('\n').map((text, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph is its place
                <SerifText key={at} text={text} />
              ))}
              <ul className={styles.points}>
                {keyPoints.map((point) => (
                  <li key={point}>
                    <Check aria-hidden size={16} />
                    <SerifText text={point} />
                  </li>
                ))}
              </ul>
            </>
          ) : (
            <>
              <StateTag>{texts.cardFront}</StateTag>
              <div className={styles.question}>
                <SerifTitle text={prompt} />
                {recallCue && (
                  <div className={styles.cue}>
                    <BridgeLine text={recallCue} />
                  </div>
                )}
              </div>
              <span className={styles.hint}>
                <Repeat2 aria-hidden size={18} />
                {texts.flipHint}
              </span>
            </>
          )}
        </PressableBox>
      </div>
      {isFlipped && (
        <div className={styles.ratings}>
          <p>{texts.recallFeeling}</p>
          {ratings.map(([value, label]) => (
            <GlassToneChip
              key={value}
              label={label}
              selected={rating === value}
              data-testid={`card-rating-${value}`}
              onTap={isLocked ? undefined : () => change({ rating: value })}
            />
          ))}
        </div>
      )}
    </>
  )
}

/** The other side comes round from its edge. */
function useTurn(isFlipped: boolean) {
  const card = useRef<HTMLDivElement>(null)
  const shown = useRef(isFlipped)
  useLayoutEffect(() => {
    if (!card.current || shown.current === isFlipped) return
    shown.current = isFlipped
    void playAnimation(card.current, [{ rotate: `y ${isFlipped ? -90 : 90}deg`, offset: 0 }], {
      durationMs: 380,
    })
  }, [isFlipped])
  return card
}

import { CircleCheck, MessageSquareWarning, ThumbsUp } from 'lucide-react'
import type { QualityFeedback } from '../../../../protocol/learning/blocks.ts'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { GlassToneChip } from '../../../design/pieces/GlassToneChip.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './CardVotes.module.css'
import type { CardState, CardStudy } from './card_study.ts'

interface CardVotesProps {
  readonly study: CardStudy
  readonly state: CardState
  readonly recordedCount: number
}

/** Whether the card was any good. */
export function CardVotes({ study, state: { isBusy, isLiked }, recordedCount }: CardVotesProps) {
  const texts = useTexts().sectionStudy
  const reasons: readonly (readonly [NonNullable<QualityFeedback['reason']>, string])[] = [
    ['weakExample', texts.weakExample],
    ['missedPoint', texts.missedPoint],
    ['sourceMismatch', texts.sourceMismatch],
    ['tooVerbose', texts.tooVerbose],
    ['layoutIssue', texts.layoutIssue],
  ]
  const complain = async (reason: QualityFeedback['reason']) => {
    if (await study.rate({ vote: 'down', reason })) showBrowserToast(CircleCheck, texts.suggestionNoted)
  }
  return (
    <footer className={styles.votes}>
      <p>{texts.recordedCount({ count: recordedCount })}</p>
      <div>
        <GlassToneChip
          icon={ThumbsUp}
          label={isLiked ? texts.liked : texts.helpful}
          selected={isLiked}
          tone={isLiked ? 'success' : 'neutral'}
          onTap={isBusy || isLiked ? undefined : () => void study.rate({ vote: 'up', reason: undefined })}
          data-testid="card-like"
        />
        <GlassMenuButton
          buttonAnchor="bottomRight"
          triggerBuilder={(open) => (
            <GlassToneChip
              icon={MessageSquareWarning}
              label={texts.couldBeBetter}
              onTap={open}
              data-testid="card-complain"
            />
          )}
          entries={reasons.map(([reason, title]) => ({
            id: `card-reason-${reason}`,
            title,
            onSelected: () => complain(reason),
          }))}
        />
      </div>
    </footer>
  )
}

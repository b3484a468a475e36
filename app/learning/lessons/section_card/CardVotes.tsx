import { CircleCheck, MessageSquareWarning, ThumbsUp } from 'lucide-react'
import type { QualityFeedback } from '../../../../protocol/learning/blocks.ts'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { GlassToneChip } from '../../../design/pieces/GlassToneChip.tsx'
import { pair } from '../../../l10n/l10n.ts'
import styles from './CardVotes.module.css'
import type { CardState, CardStudy } from './card_study.ts'

interface CardVotesProps {
  readonly study: CardStudy
  readonly state: CardState
  readonly recordedCount: number
}

/** Whether the card was any good. */
export function CardVotes({ study, state: { isBusy, isLiked }, recordedCount }: CardVotesProps) {
  const reasons: readonly (readonly [NonNullable<QualityFeedback['reason']>, string])[] = [
    ['weakExample', pair('例子不足', 'Weak example')],
    ['missedPoint', pair('要点遗漏', 'Misses a point')],
    ['sourceMismatch', pair('来源不符', 'Doesn’t match the source')],
    ['tooVerbose', pair('解释冗长', 'Too long')],
    ['layoutIssue', pair('排版难读', 'Hard to read')],
  ]
  const complain = async (reason: QualityFeedback['reason']) => {
    if (await study.rate({ vote: 'down', reason }))
      showBrowserToast(CircleCheck, pair('已记录这条建议', 'Your suggestion is noted'))
  }
  return (
    <footer className={styles.votes}>
      <p>
        {pair(
          `已记录 ${recordedCount} 项交互`,
          recordedCount === 1 ? '1 interaction recorded' : `${recordedCount} interactions recorded`,
        )}
      </p>
      <div>
        <GlassToneChip
          icon={ThumbsUp}
          label={isLiked ? pair('已赞', 'Liked') : pair('有帮助', 'Helpful')}
          selected={isLiked}
          tone="success"
          onTap={isBusy || isLiked ? undefined : () => void study.rate({ vote: 'up', reason: undefined })}
          data-testid="card-like"
        />
        <GlassMenuButton
          buttonAnchor="bottomRight"
          menuWidth={220}
          triggerBuilder={(open) => (
            <GlassToneChip
              icon={MessageSquareWarning}
              label={pair('还需改进', 'Could be better')}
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

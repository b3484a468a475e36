import { useAtomValue } from 'jotai'
import { Send } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { FeedbackTextField } from '../../../design/pieces/FeedbackTextField.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { countLetters } from '../../../l10n/letters.ts'
import { FeedbackButtonSwitch } from '../button/FeedbackButtonSwitch.tsx'
import {
  canSubmitProvider,
  editDraft,
  feedbackDraftProvider,
  isSubmittingProvider,
  submitDraft,
} from '../feedback_draft.ts'
import { showFeedbackMessage } from '../feedback_message.ts'
import type { FeedbackCategory } from '../feedback_repository.ts'
import { hasFeedbackService, whereFeedbackGoes } from '../feedback_service.ts'
import styles from './ComposeView.module.css'

const categories: readonly FeedbackCategory[] = ['bug', 'suggestion', 'question', 'other']
const longest = { title: 120, content: 5000 }

/** The form for new feedback. */
export function ComposeView({ onSent }: { readonly onSent: () => void }) {
  const texts = useTexts().settings.feedback
  const { category, title, content } = useAtomValue(feedbackDraftProvider)
  const isSubmitting = useAtomValue(isSubmittingProvider)
  const canSubmit = useAtomValue(canSubmitProvider) && hasFeedbackService
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  const submit = async () => {
    const isSent = await submitDraft()
    if (isSent === undefined || !isShown.current) return
    const { submitSuccess, submitFailed } = currentTranslations().settings.feedback
    showFeedbackMessage(isSent ? submitSuccess : submitFailed, { isError: !isSent })
    if (isSent) onSent()
  }
  return (
    <div className={styles.form}>
      <FeedbackButtonSwitch />
      <p className={styles.intro}>{texts.intro}</p>
      <h2>{texts.categoryLabel}</h2>
      <SegmentedTabStrip
        className={styles.categories ?? ''}
        label={texts.categoryLabel}
        segments={categories.map((each) => ({
          label: texts.categories[each],
          key: `feedback-category-${each}`,
        }))}
        selectedIndex={categories.indexOf(category)}
        onChanged={(index) => editDraft({ category: categories[index] ?? 'bug' })}
        data-testid="feedback-category-control"
      />
      <h2>{texts.titleLabel}</h2>
      <FeedbackTextField
        value={title}
        onChanged={(text) => editDraft({ title: text })}
        placeholder={texts.titleHint}
        maxLength={roomFor(title, longest.title)}
        maxLines={1}
        data-testid="feedback-title-field"
      />
      <Counter text={title} limit={longest.title} />
      <h2>{texts.contentLabel}</h2>
      <FeedbackTextField
        value={content}
        onChanged={(text) => editDraft({ content: text })}
        placeholder={texts.contentHint}
        maxLength={roomFor(content, longest.content)}
        minLines={5}
        maxLines={12}
        data-testid="feedback-content-field"
      />
      <Counter text={content} limit={longest.content} />
      <p className={styles.where} data-testid="feedback-destination">
        {whereFeedbackGoes()}
      </p>
      <GlassActionButton
        icon={isSubmitting ? undefined : Send}
        label={isSubmitting ? texts.submitting : texts.submit}
        width="100%"
        background="var(--action)"
        onPressed={canSubmit ? () => void submit() : undefined}
        data-testid="feedback-submit-button"
      />
    </div>
  )
}

/** The engine counts halves of an emoji; a person has as much room as the number beside the field says. */
function roomFor(text: string, limit: number): number {
  return text.length + Math.max(0, limit - countLetters(text))
}

function Counter({ text, limit }: { readonly text: string; readonly limit: number }) {
  const count = countLetters(text)
  return <p className={styles.counter}>{useTexts().settings.feedback.characterCount({ count, limit })}</p>
}

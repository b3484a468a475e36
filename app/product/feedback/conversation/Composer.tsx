import { atom, useAtomValue } from 'jotai'
import { Send } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { FeedbackTextField } from '../../../design/pieces/FeedbackTextField.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { showFeedbackMessage } from '../feedback_message.ts'
import { type FeedbackMessage, feedbackRepository } from '../feedback_repository.ts'
import styles from './Composer.module.css'

/** What is being written, by feedback. It stays until the service has it, also when its page is left. */
const drafts = atom<ReadonlyMap<number, string>>(new Map())

interface ComposerProps {
  readonly feedbackId: number
  readonly onSent: (message: FeedbackMessage) => void
}

export function Composer({ feedbackId, onSent }: ComposerProps) {
  const texts = useTexts().settings.feedback.thread
  const text = useAtomValue(drafts).get(feedbackId) ?? ''
  const [isSending, setIsSending] = useState(false)
  const write = (changed: string) => store.set(drafts, new Map(store.get(drafts)).set(feedbackId, changed))
  const send = async () => {
    setIsSending(true)
    const result = await feedbackRepository.sendMessage(feedbackId, text)
    setIsSending(false)
    if (result.outcome === 'success') {
      // Somebody may have gone on writing.
      if (store.get(drafts).get(feedbackId) === text) write('')
      onSent(result.value)
    } else {
      showFeedbackMessage(currentTranslations().settings.feedback.thread.sendFailed, { isError: true })
    }
  }
  return (
    <div className={styles.composer}>
      <div className={styles.field}>
        <FeedbackTextField
          value={text}
          onChanged={write}
          placeholder={texts.inputHint}
          maxLength={5000}
          maxLines={5}
          data-testid="feedback-thread-input"
        />
      </div>
      <GlassActionButton
        icon={isSending ? undefined : Send}
        label={isSending ? texts.sending : texts.send}
        background="var(--action)"
        data-testid="feedback-thread-send"
        onPressed={isSending || text.trim() === '' ? undefined : () => void send()}
      />
    </div>
  )
}

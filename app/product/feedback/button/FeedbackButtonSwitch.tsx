import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { showFeedbackMessage } from '../feedback_message.ts'
import { feedbackButtonProvider, saveFeedbackButtonPreference } from './feedback_button.ts'

/** Takes the floating button away for good, or brings it back. */
export function FeedbackButtonSwitch() {
  const texts = useTexts().settings.feedback
  const isEnabled = useAtomValue(feedbackButtonProvider) ?? true
  const [isChanging, setIsChanging] = useState(false)
  const change = async () => {
    setIsChanging(true)
    try {
      if (!isEnabled || (await mayHide())) await saveFeedbackButtonPreference(!isEnabled)
    } catch {
      showFeedbackMessage(currentTranslations().settings.saveFailed, { isError: true })
    } finally {
      setIsChanging(false)
    }
  }
  return (
    <GlassActionButton
      label={isEnabled ? texts.closeFloatingButton : texts.openFloatingButton}
      width="100%"
      data-testid="feedback-floating-button-toggle"
      onPressed={isChanging ? undefined : () => void change()}
    />
  )
}

function mayHide(): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const texts = currentTranslations().settings.feedback
    return {
      title: texts.closeFloatingButtonTitle,
      message: texts.closeFloatingButtonHint,
      confirm: { label: texts.closeFloatingButtonConfirm, testId: 'feedback-floating-button-confirm' },
    }
  })
}

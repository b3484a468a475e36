import { RotateCcw } from 'lucide-react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'

interface RetryButtonProps {
  readonly runId: string
  readonly conversation: ConversationViewModel
  readonly 'data-testid': string
}

/** Has the question of a run answered again. What an assistant has asked is not asked anew. */
export function RetryButton({ runId, conversation, ...rest }: RetryButtonProps) {
  const { retry } = useTexts().conversation
  if (conversation.isChild) return undefined
  return (
    <GlassActionButton
      {...rest}
      preventFocusOnPress
      icon={RotateCcw}
      iconSize={14}
      label={retry}
      height={32}
      cornerRadius={16}
      onPressed={() => void conversation.retry(runId)}
    />
  )
}

import { RotateCcw } from 'lucide-react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import styles from './StoppedRow.module.css'

interface StoppedRowProps {
  readonly runId: string
  readonly canRetry: boolean
  readonly conversation: ConversationViewModel
}

export function StoppedRow({ runId, canRetry, conversation }: StoppedRowProps) {
  const { agentTimeline, retry } = useTexts().conversation
  return (
    <div className={styles.stopped}>
      {agentTimeline.stopped}
      {canRetry && !conversation.isChild && (
        <GlassActionButton
          icon={RotateCcw}
          iconSize={14}
          label={retry}
          height={32}
          cornerRadius={16}
          data-testid="conversation-stopped-retry"
          onPressed={() => void conversation.retry(runId)}
        />
      )}
    </div>
  )
}

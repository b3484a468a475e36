import { useAtomValue } from 'jotai'
import { ChevronRight, CircleAlert } from 'lucide-react'
import { useState } from 'react'
import { AgentThreadError } from '../../../../protocol/errors.ts'
import { declaredErrorOf } from '../../../core_bridge/runtime/core_errors.ts'
import { RevealOnExpand } from '../../../design/motion/components/RevealOnExpand.tsx'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { describeErrorForUser } from '../../../l10n/error_messages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { agentSettingsProvider } from '../../providers/configuration/ai_settings.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import { SetUpModelButton } from '../model_menu/SetUpModelButton.tsx'
import styles from './ConversationErrorCard.module.css'
import { EditConnectionButton } from './EditConnectionButton.tsx'
import { RetryButton } from './RetryButton.tsx'

interface ConversationErrorCardProps {
  readonly error: unknown
  /** Whose question can be asked again. */
  readonly retriedRunId: string | undefined
  readonly canRetry: boolean
  readonly conversation: ConversationViewModel
}

/** What went wrong in words that help, and what the provider said for whoever asks. */
export function ConversationErrorCard({
  error,
  retriedRunId,
  canRetry,
  conversation,
}: ConversationErrorCardProps) {
  const { conversation: texts, errors } = useTexts()
  const { showFailure, hideFailure } = texts.tool.status
  const [isOpen, setIsOpen] = useState(false)
  const hasModels = useAtomValue(agentSettingsProvider)?.models.length !== 0
  const declared = declaredErrorOf(error)
  const isKnown = AgentThreadError.is(declared) || error instanceof StateError
  return (
    <div className={styles.card} role="alert">
      <PressableBox
        className={styles.head}
        borderRadius={14}
        aria-expanded={isOpen}
        data-testid="conversation-error-toggle"
        onTap={() => setIsOpen(!isOpen)}
      >
        <CircleAlert aria-hidden size={16} />
        <span className={styles.message}>
          <Phrase>
            {isKnown ? describeErrorForUser(error, { includeDetail: false }) : errors.conversation.runtime}
          </Phrase>
        </span>
        <span className={styles.toggle}>{isOpen ? hideFailure : showFailure}</span>
        <ChevronRight aria-hidden size={13} className={styles.chevron} />
      </PressableBox>
      <RevealOnExpand isOpen={isOpen}>
        <div className={styles.reason}>{reasonOf(declared)}</div>
      </RevealOnExpand>
      <div className={styles.actions}>
        {isMissingModel(declared) && !hasModels && (
          <SetUpModelButton height={32} cornerRadius={16} data-testid="conversation-failure-configure" />
        )}
        {isAboutConnection(declared) && <EditConnectionButton conversation={conversation} />}
        {retriedRunId !== undefined && (
          <RetryButton
            runId={retriedRunId}
            isDisabled={!canRetry}
            conversation={conversation}
            data-testid="conversation-failure-retry"
          />
        )}
      </div>
    </div>
  )
}

/** Their words send the person to the key, the address or the model. */
const failuresOfConnection = ['modelAuthentication', 'modelTransport', 'modelRejected']

function isAboutConnection(error: unknown): boolean {
  return failuresOfConnection.includes(failureCodeOf(error) ?? '')
}

function isMissingModel(error: unknown): boolean {
  return failureCodeOf(error) === 'modelRequest'
}

function failureCodeOf(error: unknown): string | undefined {
  return AgentThreadError.is(error) && error.tag === 'executionFailed' ? error.failure.code : undefined
}

function reasonOf(error: unknown): string {
  if (!AgentThreadError.is(error)) return error instanceof Error ? error.message : String(error)
  if (error.tag === 'executionFailed') return error.failure.message
  return error.tag === 'runtime' ? error.field0 : AgentThreadError.print(error)
}

import type { AgentThreadRunEvent } from '../../../../protocol/agent_threads.ts'
import { logError } from '../../../telemetry/app_logger.ts'

/** What went wrong in an answer, by kinds and ids alone: providers and tools quote the question and the page. */
export function logRunFailure(
  event: AgentThreadRunEvent,
  run: { readonly threadId: string; readonly executionId: string | undefined },
): void {
  const ids = { thread_id: run.threadId, execution_id: run.executionId }
  if (event.tag === 'failed' && event.error.tag !== 'cancelled') {
    const { error } = event
    const code = error.tag === 'executionFailed' ? error.failure.code : undefined
    logError('agent_thread_failed', error, 'AgentThreadStream', { context: { ...ids, failure_code: code } })
  }
  if (event.tag === 'toolOperation' && event.operation.state.tag === 'failed') {
    const { kind, toolCallId } = event.operation
    const context = { ...ids, tool: kind, tool_call_id: toolCallId }
    logError('agent_tool_failed', undefined, 'AgentTool', { context })
  }
}

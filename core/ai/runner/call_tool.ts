import type { LanguageModelV4ToolCall, LanguageModelV4ToolResultPart } from '@ai-sdk/provider'
import { z } from 'zod'
import { AgentThreadsNews } from '../../../protocol/agent_threads.ts'
import {
  type AgentToolOperation,
  AgentToolOperationState,
  AgentToolRequest,
  AgentToolResponse,
} from '../../../protocol/agent_tools.ts'
import type { AgentTool, PageNow, ToolCall } from './agent_tool.ts'
import { parsed } from './model_turn.ts'
import { readInput } from './read_input.ts'

interface Surroundings {
  readonly contextOf: (toolCallId: string) => ToolCall
  /** Puts the step into the conversation, at its end with what the model is told. */
  readonly show: (operation: AgentToolOperation, output?: string) => void
}

export interface CalledTool {
  readonly part: LanguageModelV4ToolResultPart
  readonly view?: PageNow | undefined
}

/** Never fails: what goes wrong is told to the model, which may know another way. */
export async function callTool(
  { toolCallId, toolName, input: sent }: LanguageModelV4ToolCall,
  tool: AgentTool | undefined,
  { contextOf, show }: Surroundings,
): Promise<CalledTool> {
  const operation = { toolCallId: crypto.randomUUID(), toolName, kind: tool?.kind ?? 'unknown' } as const
  const raw = AgentToolRequest.of.raw({ argumentsJson: sent })
  const fail = (error: string, request: AgentToolRequest = raw): CalledTool => {
    show({ ...operation, state: AgentToolOperationState.of.failed({ request, error }) }, error)
    return {
      part: { type: 'tool-result', toolCallId, toolName, output: { type: 'error-text', value: error } },
    }
  }
  if (!tool) return fail(`there is no tool called ${toolName}`)
  const checked = readInput(tool.input, parsed(sent))
  if (!checked.success) return fail(`the input is wrong: ${z.prettifyError(checked.error)}`)
  const request = tool.request?.(checked.data) ?? raw
  show({ ...operation, state: AgentToolOperationState.of.started({ request }) })
  try {
    const context = contextOf(operation.toolCallId)
    const { output, view, response, activities, changes = [] } = await tool.run(checked.data, context)
    for (const change of changes) context.core.threads.tell(AgentThreadsNews.of.dataChange({ change }))
    const state = AgentToolOperationState.of.succeeded({
      request,
      response: response ?? AgentToolResponse.of.raw({ content: '' }),
    })
    show({ ...operation, state, activities }, output)
    return {
      part: { type: 'tool-result', toolCallId, toolName, output: { type: 'text', value: output } },
      view,
    }
  } catch (error) {
    return fail(error instanceof Error ? error.message : String(error), request)
  }
}

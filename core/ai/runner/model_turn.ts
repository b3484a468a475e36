import type { LanguageModelV4Message, LanguageModelV4ToolCall } from '@ai-sdk/provider'
import type { AgentThreadModelStopReason } from '../../../protocol/agent_threads.ts'
import { parseJson } from '../../runtime/parse_json.ts'
import type { ModelAnswerPart } from '../providers/ask_model.ts'

type AssistantPart = Extract<LanguageModelV4Message, { role: 'assistant' }>['content'][number]
type Written = Extract<AssistantPart, { type: 'text' | 'reasoning' }>

const stopReasons: Readonly<Record<string, AgentThreadModelStopReason>> = {
  length: 'maxTokens',
  'content-filter': 'contentFilter',
  'tool-calls': 'toolCalls',
}

/** One answer of the model, put together in the form in which it wants to read it again. */
export class ModelTurn {
  readonly id = crypto.randomUUID()
  readonly #parts: AssistantPart[] = []
  readonly #written = new Map<string, Written>()
  readonly toolCalls: LanguageModelV4ToolCall[] = []
  stopReason: AgentThreadModelStopReason = 'endTurn'
  inputTokens = 0
  outputTokens = 0

  take(part: ModelAnswerPart): void {
    switch (part.type) {
      case 'text-start':
      case 'reasoning-start':
        this.#begin(part.type === 'text-start' ? 'text' : 'reasoning', part.id)
        this.#write(part)
        break
      case 'text-delta':
      case 'text-end':
      case 'reasoning-delta':
      case 'reasoning-end':
        this.#write(part)
        break
      case 'text-was-thought':
        Object.assign(this.#written.get(part.id) ?? {}, { type: 'reasoning' })
        break
      case 'tool-call': {
        const { toolCallId, toolName, providerExecuted, providerMetadata } = part
        if (!providerExecuted) this.toolCalls.push(part)
        this.#parts.push({
          type: 'tool-call',
          toolCallId,
          toolName,
          input: parsed(part.input) ?? {},
          ...(providerExecuted && { providerExecuted }),
          ...(providerMetadata && { providerOptions: providerMetadata }),
        })
        break
      }
      case 'tool-result':
        this.#parts.push({
          type: 'tool-result',
          toolCallId: part.toolCallId,
          toolName: part.toolName,
          output: { type: 'json', value: part.result },
          ...(part.providerMetadata && { providerOptions: part.providerMetadata }),
        })
        break
      case 'finish':
        this.stopReason = stopReasons[part.finishReason.unified] ?? 'endTurn'
        this.inputTokens = part.usage.inputTokens.total ?? 0
        this.outputTokens = part.usage.outputTokens.total ?? 0
        break
    }
  }

  /** Thoughts alone are no answer. */
  get hasWords(): boolean {
    return this.#parts.some((part) => part.type === 'text' && part.text.trim() !== '')
  }

  /** Models refuse to read empty words, but the marks of a thought must come back even if it was kept secret. */
  get message(): LanguageModelV4Message {
    const content = this.#parts.filter((part) => part.type !== 'text' || part.text !== '')
    return { role: 'assistant', content }
  }

  #begin(type: Written['type'], id: string): void {
    const written: Written = { type, text: '' }
    this.#written.set(id, written)
    this.#parts.push(written)
  }

  #write({ id, delta = '', providerMetadata }: WritingPart): void {
    const written = this.#written.get(id)
    if (!written) return
    written.text += delta
    if (providerMetadata) written.providerOptions = providerMetadata
  }
}

interface WritingPart {
  readonly id: string
  readonly delta?: string
  readonly providerMetadata?: NonNullable<Written['providerOptions']>
}

/** Some models write nothing where they mean nothing. */
export function parsed(json: string): unknown {
  return parseJson(json === '' ? '{}' : json)
}

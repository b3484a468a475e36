import type { AgentModelConfig } from '../../../../protocol/agent_config.ts'

type ModelNumbers = Pick<
  AgentModelConfig,
  'contextWindow' | 'maxInputTokens' | 'maxOutputTokens' | 'temperature'
>

/** None when one of them is no such number, or when an answer would not fit into the whole context. */
export function readModelParameters(
  typed: Readonly<Record<keyof ModelNumbers, string>>,
): ModelNumbers | undefined {
  try {
    const contextWindow = readTokenCount(typed.contextWindow)
    const maxInputTokens = readTokenCount(typed.maxInputTokens)
    const maxOutputTokens = readTokenCount(typed.maxOutputTokens)
    if (contextWindow && maxOutputTokens && maxOutputTokens > contextWindow) return undefined
    return { contextWindow, maxInputTokens, maxOutputTokens, temperature: readTemperature(typed.temperature) }
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}

function readTokenCount(typed: string): bigint | undefined {
  const text = typed.trim()
  if (text === '') return undefined
  const count = /^\+?(\d+|0x[\da-f]+)$/i.test(text) ? BigInt(text.replace('+', '')) : 0n
  if (count < 1n || BigInt.asUintN(64, count) !== count) throw new RangeError('no count of tokens')
  return count
}

function readTemperature(typed: string): number | undefined {
  const text = typed.trim()
  if (text === '') return undefined
  const temperature = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text) : Number.NaN
  if (!(temperature >= 0 && temperature <= 2)) throw new RangeError('no temperature')
  return temperature
}

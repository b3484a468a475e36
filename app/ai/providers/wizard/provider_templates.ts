import type { ProviderProtocol } from '../../../../protocol/agent_config.ts'
import type { Texts } from '../../../l10n/l10n.ts'

/** A known provider to start from. */
export interface ProviderTemplate {
  readonly id: keyof Texts['agentSettings']['templateDescriptions']
  readonly name: string
  readonly protocol: ProviderProtocol
  /** None for the protocol's own. */
  readonly baseUrl?: string
}

export const providerTemplates: readonly ProviderTemplate[] = [
  { id: 'openai', name: 'OpenAI', protocol: 'openAiResponses' },
  { id: 'anthropic', name: 'Anthropic', protocol: 'anthropicMessages' },
  { id: 'deepseek', name: 'DeepSeek', protocol: 'openAiCompatible', baseUrl: 'https://api.deepseek.com/v1' },
  { id: 'gemini', name: 'Gemini', protocol: 'geminiGenerateContent' },
  {
    id: 'siliconflow',
    name: '硅基流动',
    protocol: 'openAiCompatible',
    baseUrl: 'https://api.siliconflow.cn/v1',
  },
  {
    id: 'openrouter',
    name: 'OpenRouter',
    protocol: 'openAiCompatible',
    baseUrl: 'https://openrouter.ai/api/v1',
  },
]

/** The same in every language. */
export const protocolLabels: Readonly<Record<ProviderProtocol, string>> = {
  openAiResponses: 'OpenAI Responses',
  openAiCompatible: 'Chat Completions',
  anthropicMessages: 'Anthropic Messages',
  geminiGenerateContent: 'Gemini GenerateContent',
}

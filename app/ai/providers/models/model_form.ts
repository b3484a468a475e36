import type {
  AgentModelConfig,
  AgentProviderConfig,
  ModelCapabilityMap,
} from '../../../../protocol/agent_config.ts'
import { numberText } from '../../../design/form/number_text.ts'
import type { BrowserSettingsField } from '../../../design/form/settings_field.ts'
import type { Texts } from '../../../l10n/l10n.ts'
import { readModelParameters } from './model_parameters.ts'

/** What stands in the fields of a model's form, by their keys. */
export type ModelTexts = Readonly<Record<(typeof keys)[number], string>>
const keys = [
  'id',
  'display_name',
  'provider_model',
  'provider_id',
  'context_window',
  'max_input_tokens',
  'max_output_tokens',
  'temperature',
] as const

export function textsOf(model: AgentModelConfig | undefined, providerId: string): ModelTexts {
  return {
    id: model?.id ?? '',
    display_name: model?.displayName ?? '',
    provider_model: model?.providerModel ?? '',
    provider_id: model?.providerId ?? providerId,
    context_window: `${model?.contextWindow ?? ''}`,
    max_input_tokens: `${model?.maxInputTokens ?? ''}`,
    max_output_tokens: `${model?.maxOutputTokens ?? ''}`,
    temperature: numberText(model?.temperature),
  }
}

/** Nothing is missing that a model can't do without. */
export function isWhole(typed: ModelTexts): boolean {
  return [typed.id, typed.display_name, typed.provider_model, typed.provider_id].every(
    (text) => text.trim() !== '',
  )
}

/** None when one of the numbers is none. */
export function modelFrom(typed: ModelTexts, capabilities: ModelCapabilityMap): AgentModelConfig | undefined {
  const parameters = readModelParameters({
    contextWindow: typed.context_window,
    maxInputTokens: typed.max_input_tokens,
    maxOutputTokens: typed.max_output_tokens,
    temperature: typed.temperature,
  })
  return (
    parameters && {
      ...parameters,
      id: typed.id.trim(),
      displayName: typed.display_name.trim(),
      providerId: typed.provider_id,
      providerModel: typed.provider_model.trim(),
      capabilities,
    }
  )
}

type FormTexts = Texts['agentSettings']

/** The id of a stored model stays. */
export function basicFields(
  { fields, required }: FormTexts,
  isNew: boolean,
): readonly BrowserSettingsField[] {
  const field = (key: string, label: string, placeholder: string): BrowserSettingsField => ({
    key,
    kind: 'text',
    label,
    placeholder,
    validationRules: [{ kind: 'required', message: required }],
  })
  return [
    ...(isNew ? [field('id', fields.id, fields.modelIdPlaceholder)] : []),
    field('display_name', fields.modelName, fields.modelNamePlaceholder),
    field('provider_model', fields.providerModel, fields.providerModelPlaceholder),
  ]
}

/** With providers the person may also choose among them. */
export function advancedFields(
  { fields }: FormTexts,
  providers: readonly AgentProviderConfig[],
): readonly BrowserSettingsField[] {
  const number = (key: string, label: string, placeholder = ''): BrowserSettingsField => ({
    key,
    kind: 'text',
    label,
    placeholder,
  })
  const provider: BrowserSettingsField = {
    key: 'provider_id',
    kind: 'dropdown',
    label: fields.provider,
    options: providers.map(({ id, name }) => ({ value: id, label: name })),
  }
  return [
    ...(providers.length > 0 ? [provider] : []),
    number('context_window', fields.contextWindow, fields.contextWindowPlaceholder),
    number('max_input_tokens', fields.maxInputTokens),
    number('max_output_tokens', fields.maxOutputTokens, fields.maxOutputTokensPlaceholder),
    number('temperature', fields.temperature, fields.temperaturePlaceholder),
  ]
}

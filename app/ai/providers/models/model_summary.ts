import {
  type AgentModelConfig,
  type DiscoveredModel,
  type ModelCapability,
  type ModelCapabilityMap,
  modelCapabilities,
} from '../../../../protocol/agent_config.ts'
import type { Texts } from '../../../l10n/l10n.ts'
import { modelLabel } from './model_config.ts'

interface ModelSummary {
  /** What else it is called, and by whom. */
  readonly names: readonly string[]
  readonly capabilities: readonly ModelCapability[]
  /** How much it takes, and what that costs. */
  readonly measures: readonly string[]
}

/** What is known of a model beside its name. The person's own configuration fills what the provider leaves out. */
export function summarizeModel(
  model: DiscoveredModel,
  config: AgentModelConfig | undefined,
  texts: Texts['agentSettings']['modelDetails'],
): ModelSummary {
  const [title, id] = [modelLabel(model), model.id].map(normalizeModelName)
  const secondName = model.secondaryName?.trim()
  const publisher = model.publisher?.trim()
  const isNewName = secondName && ![title, id].includes(normalizeModelName(secondName))
  return {
    names: texted([
      title !== id && model.id,
      isNewName ? secondName : publisher && texts.owner({ name: publisher }),
    ]),
    capabilities: supported(config?.capabilities, model.specification?.capabilities),
    measures: texted([tokenLine(model, config, texts), priceLine(model, texts)]),
  }
}

function texted(lines: readonly unknown[]): readonly string[] {
  return lines.filter((line) => typeof line === 'string' && line !== '') as string[]
}

/** "GPT-4o", "gpt 4o" and "gpt_4o" are one name. */
function normalizeModelName(name: string): string {
  return name.toLowerCase().replace(/[\s_-]+/g, '')
}

/** Of two that know of a capability, the later one is right. */
function supported(...maps: readonly (ModelCapabilityMap | undefined)[]): readonly ModelCapability[] {
  const known = new Map(
    maps.flatMap((map) => map?.entries ?? []).map(({ capability, isSupported }) => [capability, isSupported]),
  )
  return modelCapabilities.filter((capability) => known.get(capability))
}

type DetailTexts = Texts['agentSettings']['modelDetails']

function tokenLine(model: DiscoveredModel, config: AgentModelConfig | undefined, texts: DetailTexts): string {
  const { specification } = model
  const context = model.contextWindow ?? config?.contextWindow
  const input = model.maxInputTokens ?? specification?.maxInputTokens ?? config?.maxInputTokens
  const output = model.maxOutputTokens ?? specification?.maxOutputTokens ?? config?.maxOutputTokens
  return texted([
    context && texts.context({ count: formatTokenCount(context) }),
    input && input !== context && texts.input({ count: formatTokenCount(input) }),
    output && texts.output({ count: formatTokenCount(output) }),
  ]).join(' · ')
}

function priceLine({ priceCurrency, inputPrice, outputPrice }: DiscoveredModel, texts: DetailTexts): string {
  const currency = priceCurrency?.trim()
  const isPrice = (price: number | undefined): price is number => Number.isFinite(price) && Number(price) >= 0
  const prices = texted([
    isPrice(inputPrice) && texts.inputPrice({ price: inputPrice }),
    isPrice(outputPrice) && texts.outputPrice({ price: outputPrice }),
  ])
  return currency && prices.length > 0 ? texts.pricing({ prices: prices.join(' / '), currency }) : ''
}

const units = [
  [1_000_000n, 'M'],
  [1000n, 'K'],
] as const

/** In a larger unit where that takes one decimal at most: nobody is told a rounded limit. */
function formatTokenCount(count: bigint): string {
  const fitting = units.find(([unit]) => count >= unit && count % (unit / 10n) === 0n)
  if (!fitting) return `${count}`
  const [unit, suffix] = fitting
  return `${Number((count * 10n) / unit) / 10}${suffix}`
}

import { type Atom, atom } from 'jotai'
import type { AgentModelConfig, DiscoveredModel } from '../../../../protocol/agent_config.ts'
import { AgentConfigError } from '../../../../protocol/errors.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { store } from '../../../platform/store.ts'
import { agentSettingsProvider } from '../configuration/ai_settings.ts'
import { modelConfigFromDiscovered } from '../models/model_config.ts'

type SelectedModels = readonly AgentModelConfig[]

/** The models that a provider is to have, in the order of choice. It begins with those that it has. */
export class ModelSelection {
  readonly #providerId: string
  readonly #models
  readonly models: Atom<SelectedModels>

  constructor(providerId: string) {
    this.#providerId = providerId
    this.#models = atom(this.#storedModels())
    this.models = this.#models
  }

  reset(): void {
    store.set(this.#models, this.#storedModels())
  }

  /** One that is stored comes back as the person has configured it, in each way that they have. */
  readonly toggle = (model: DiscoveredModel, isSelected: boolean): void => {
    const others = store.get(this.#models).filter(({ providerModel }) => providerModel !== model.id)
    const stored = this.#storedModels().filter(({ providerModel }) => providerModel === model.id)
    const added = stored.length > 0 ? stored : [this.#newConfigOf(model, others)]
    store.set(this.#models, isSelected ? [...others, ...added] : others)
  }

  /** Takes over what the person changed of a model, unless that makes it another selected one. */
  change(changed: AgentModelConfig): OperationResult<void> {
    const selected = store.get(this.#models)
    const { id, providerModel } = changed
    const isNew = selected.every((model) => model.id !== id || model.providerModel !== providerModel)
    if (isNew && selected.some((model) => model.providerModel === providerModel)) {
      const error = AgentConfigError.of.duplicate({ field0: providerModel })
      return { outcome: 'failure', operation: 'agent.updateModel', error }
    }
    const models = selected.map((model) => (model.id === id ? changed : model))
    store.set(this.#models, models)
    return { outcome: 'success', value: undefined }
  }

  /** What the provider says of it, in place of what the person has made of that. */
  restoreSuggestion(config: AgentModelConfig, suggested: DiscoveredModel): void {
    const { id, displayName, temperature } = config
    this.change(modelConfigFromDiscovered(suggested, this.#providerId, { id, displayName, temperature }))
  }

  #storedModels(): SelectedModels {
    const { models = [] } = store.get(agentSettingsProvider) ?? {}
    return models.filter(({ providerId }) => providerId === this.#providerId)
  }

  #newConfigOf(model: DiscoveredModel, others: SelectedModels): AgentModelConfig {
    const config = modelConfigFromDiscovered(model, this.#providerId)
    // The person has made another model of the one that had the id.
    const isTaken = others.some(({ id }) => id === config.id)
    return isTaken ? { ...config, id: `${config.id}:${crypto.randomUUID()}` } : config
  }
}

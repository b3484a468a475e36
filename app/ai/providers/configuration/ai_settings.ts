import { atom } from 'jotai'
import type {
  AgentAssistantConfig,
  AgentModelConfig,
  AgentProviderConfig,
  ProviderConfigInput,
} from '../../../../protocol/agent_config.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import { agentConfigRepository as repository } from './agent_config_repository.ts'

interface AiSettingsLists {
  readonly providers: readonly AgentProviderConfig[]
  readonly models: readonly AgentModelConfig[]
  readonly assistants: readonly AgentAssistantConfig[]
  /** Of the first list that could not be read; what was known of it before stays. */
  readonly loadError: unknown
}

export interface AiSettingsState extends AiSettingsLists {
  /** A change is on its way: no other one can begin. */
  readonly busy: boolean
}

const listsProvider = atom<AiSettingsLists>()
listsProvider.onMount = () => {
  if (!store.get(listsProvider)) void loadAiSettings()
}
// Apart from the lists, so that the end of a change can't bring back older ones.
const isBusyProvider = atom(false)

/** Providers, models and assistants as the core has them. None until they have been read for the first time. */
export const agentSettingsProvider = atom((get): AiSettingsState | undefined => {
  const lists = get(listsProvider)
  const busy = get(isBusyProvider)
  return lists && { ...lists, busy, loadError: busy ? undefined : lists.loadError }
})

let latestLoad: Promise<void> | undefined

/** Reads all of it anew. Of two loads the newer one counts, and both end with it. */
export function loadAiSettings(): Promise<void> {
  const load: Promise<void> = readLists().then((lists) => {
    if (load !== latestLoad) return latestLoad
    store.set(listsProvider, lists)
  })
  latestLoad = load
  return load
}

async function readLists(): Promise<AiSettingsLists> {
  const [providers, models, assistants] = await Promise.all([
    repository.listProviders(),
    repository.listModels(),
    repository.listAgents(),
  ])
  const known = store.get(listsProvider)
  const failure = [providers, models, assistants].find(({ outcome }) => outcome === 'failure')
  return {
    providers: successOf(providers) ?? known?.providers ?? [],
    models: successOf(models) ?? known?.models ?? [],
    assistants: successOf(assistants) ?? known?.assistants ?? [],
    loadError: failure?.outcome === 'failure' ? failure.error : undefined,
  }
}

function successOf<T>(result: OperationResult<T>): T | undefined {
  return result.outcome === 'success' ? result.value : undefined
}

/** Every change of the configuration. One at a time; after a success the lists are the new ones. */
export const aiSettings = {
  configureProvider: (provider: ProviderConfigInput, models: readonly AgentModelConfig[]) =>
    runMutation(() => repository.configureProvider(provider, models)),
  removeProvider: (id: string) => runMutation(() => repository.removeProvider(id)),
  addModel: (model: AgentModelConfig) => runMutation(() => repository.addModel(model)),
  updateModel: (model: AgentModelConfig) => runMutation(() => repository.updateModel(model.id, model)),
  removeModel: (id: string) => runMutation(() => repository.removeModel(id)),
  setAgentModel: (assistantId: string, modelId: string) =>
    runMutation(() => repository.setAgentModel(assistantId, modelId)),
}

async function runMutation(change: () => Promise<OperationResult<void>>): Promise<OperationResult<void>> {
  if (!store.get(listsProvider) || store.get(isBusyProvider)) {
    const error = new StateError(currentTranslations().agentSettings.notReady)
    return { outcome: 'failure', operation: 'agentSettings.save', error }
  }
  store.set(isBusyProvider, true)
  try {
    const result = await change()
    if (result.outcome === 'success') await loadAiSettings()
    return result
  } finally {
    store.set(isBusyProvider, false)
  }
}

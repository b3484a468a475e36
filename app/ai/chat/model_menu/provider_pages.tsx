import { Check, ChevronLeft, ChevronRight, CirclePlus, RefreshCw } from 'lucide-react'
import type {
  AgentAssistantConfig,
  AgentModelConfig,
  AgentProviderConfig,
  DiscoveredModel,
} from '../../../../protocol/agent_config.ts'
import { canBeAsked } from '../../../../protocol/provider_address.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import {
  type AiSettingsState,
  agentSettingsProvider,
  aiSettings,
} from '../../providers/configuration/ai_settings.ts'
import { presentSaveOutcome } from '../../providers/configuration/present_outcome.ts'
import { isForChat, modelConfigFromDiscovered, modelLabel } from '../../providers/models/model_config.ts'

/** The models that a provider offers right now. */
export type OfferedModels = 'loading' | 'failed' | readonly DiscoveredModel[]

interface MenuState {
  readonly settings: AiSettingsState
  readonly assistant: AgentAssistantConfig | undefined
}

const mark = <Check aria-hidden size={16} color="var(--action)" />
const information = { isNote: true, rowHeight: 48, titleMaxLines: 2 } as const

export function currentModel({ settings, assistant }: MenuState): AgentModelConfig | undefined {
  return settings.models.find(({ id }) => id === assistant?.modelId)
}

export function buildProviderListPage(
  state: MenuState,
  { browse, addProvider }: { readonly browse: (id: string) => void; readonly addProvider: () => void },
): MenuEntry[] {
  const texts = currentTranslations()
  const model = currentModel(state)
  const { providers } = state.settings
  return [
    ...(providers.length > 0
      ? []
      : [
          {
            ...information,
            id: 'provider-models-empty',
            title: currentTranslations().agentSettings.emptyProviders,
          },
        ]),
    ...providers.map((provider) => {
      const { id, name } = provider
      const isCurrent = model?.providerId === id
      const subtitle = canBeAsked(provider)
        ? isCurrent && model.displayName
        : pair('这台电脑上没有密钥', 'No key on this computer')
      return {
        id: `model-provider-${id}`,
        title: name,
        subtitle: subtitle || undefined,
        trailing: (
          <>
            {isCurrent && mark}
            <ChevronRight aria-hidden size={16} />
          </>
        ),
        rowHeight: subtitle ? 60 : 48,
        closesMenu: false,
        onSelected: () => browse(id),
      }
    }),
    {
      id: 'model-provider-add',
      title: currentTranslations().agentSettings.templateListTitle,
      icon: CirclePlus,
      rowHeight: 44,
      onSelected: addProvider,
    },
    { id: 'model-local-mode-divider', kind: 'divider' },
    {
      ...information,
      id: 'model-local-mode-note',
      title: texts.chat.mode.local,
      subtitle: texts.chat.model.localModeNote,
      subtitleMaxLines: 3,
      rowHeight: 68,
    },
  ]
}

interface ProviderPage {
  readonly provider: AgentProviderConfig
  readonly offered: OfferedModels
  readonly goBack: () => void
  readonly reload: () => void
}

export function buildProviderPage(
  state: MenuState,
  { provider, offered, goBack, reload }: ProviderPage,
): MenuEntry[] {
  const { id, name } = provider
  return [
    {
      id: `model-provider-back-${id}`,
      title: name,
      icon: ChevronLeft,
      rowHeight: 44,
      closesMenu: false,
      onSelected: goBack,
    },
    { id: `model-provider-divider-${id}`, kind: 'divider' },
    ...modelEntries(state, provider, offered, reload),
  ]
}

function modelEntries(
  state: MenuState,
  provider: AgentProviderConfig,
  offered: OfferedModels,
  reload: () => void,
): MenuEntry[] {
  const { id, name } = provider
  if (!canBeAsked(provider)) {
    const title = currentTranslations().chat.model.notConfigured({ provider: name })
    return [{ ...information, id: `provider-model-unconfigured-${id}`, title }]
  }
  // They answer also while the provider lists none, and those typed by hand it may never list.
  const configured = state.settings.models.filter(({ providerId }) => providerId === id)
  return [
    ...configured.map((model) => configuredEntry(state, model)),
    ...offeredEntries(state, provider, offered, reload),
  ]
}

// Many differ only in how they end.
const modelRow = { titleMaxLines: 2, rowHeight: 44 } as const

function configuredEntry(
  state: MenuState,
  { id, displayName, providerId, providerModel }: AgentModelConfig,
): MenuEntry {
  const namesakes = state.settings.models.filter(
    (model) => model.providerId === providerId && model.providerModel === providerModel,
  )
  const key = `provider-model-${providerId}-${providerModel}`
  return {
    ...modelRow,
    id: namesakes[0]?.id === id ? key : `${key}-${id}`,
    title: displayName,
    trailing: currentModel(state)?.id === id && mark,
    onSelected: () => state.assistant && void assignModel(state.assistant.id, id),
  }
}

function offeredEntries(
  { settings: { models }, assistant }: MenuState,
  provider: AgentProviderConfig,
  offered: OfferedModels,
  reload: () => void,
): MenuEntry[] {
  const texts = currentTranslations().chat.model
  const { id, name } = provider
  if (offered === 'loading')
    return [
      {
        ...information,
        id: `provider-model-loading-${id}`,
        title: texts.loading,
        leading: <Spinner size={14} />,
      },
    ]
  if (offered === 'failed')
    return [
      {
        id: `provider-model-error-${id}`,
        title: texts.loadFailed({ provider: name }),
        titleMaxLines: 2,
        subtitle: currentTranslations().agentSettings.retry,
        icon: RefreshCw,
        rowHeight: 60,
        closesMenu: false,
        onSelected: reload,
      },
    ]
  if (offered.length === 0)
    return [{ ...information, id: `provider-model-empty-${id}`, title: texts.empty({ provider: name }) }]
  const isConfigured = ({ id: model }: DiscoveredModel) =>
    models.some(({ providerId, providerModel }) => providerId === id && providerModel === model)
  return offered
    .filter((each) => isForChat(each) && !isConfigured(each))
    .map((each) => ({
      ...modelRow,
      id: `provider-model-${id}-${each.id}`,
      title: modelLabel(each),
      onSelected: () => assistant && void chooseModel(assistant.id, provider, each),
    }))
}

/** Configures the model, and gives it to the assistant. */
async function chooseModel(
  assistantId: string,
  provider: AgentProviderConfig,
  discovered: DiscoveredModel,
): Promise<void> {
  const { operationFailed } = currentTranslations().agentSettings
  const models = store.get(agentSettingsProvider)?.models ?? []
  const added = modelConfigFromDiscovered(discovered, provider.id)
  if (models.some(({ id }) => id === added.id)) {
    const message = pair(`模型标识已存在：${added.id}`, `Model identifier already exists: ${added.id}`)
    const error = new StateError(message)
    presentSaveOutcome({ outcome: 'failure', operation: 'agent.addModel', error }, operationFailed)
    return
  }
  if (presentSaveOutcome(await aiSettings.addModel(added), operationFailed))
    await assignModel(assistantId, added.id)
}

async function assignModel(assistantId: string, modelId: string): Promise<void> {
  const { operationFailed } = currentTranslations().agentSettings
  presentSaveOutcome(await aiSettings.setAgentModel(assistantId, modelId), operationFailed)
}

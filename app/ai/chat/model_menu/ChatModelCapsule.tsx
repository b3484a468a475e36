import { useAtomValue } from 'jotai'
import { ChevronDown } from 'lucide-react'
import { useRef, useState } from 'react'
import { canBeAsked } from '../../../../protocol/provider_address.ts'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { type FeatureGuide, FeatureGuideTarget } from '../../../feature_guides/FeatureGuideTarget.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { agentConfigRepository } from '../../providers/configuration/agent_config_repository.ts'
import { agentSettingsProvider } from '../../providers/configuration/ai_settings.ts'
import { openProviderTemplatePicker } from '../../providers/wizard/open_wizard.tsx'
import { useAgentName } from '../agent_name.ts'
import styles from './ChatModelCapsule.module.css'
import {
  buildProviderListPage,
  buildProviderPage,
  currentModel,
  type OfferedModels,
} from './provider_pages.tsx'

const providerGuide: FeatureGuide = {
  key: 'chat_provider_setup_v2',
  title: () => currentTranslations().featureGuides.chatProviderSetup.title,
  body: () => currentTranslations().featureGuides.chatProviderSetup.description,
  placement: 'below',
  sideMargin: 16,
}

interface ChatModelCapsuleProps {
  readonly assistantId: string
  /** The menu has gone. */
  readonly onClosed?: () => void
}

/** Which model answers, and a menu to choose another. */
export function ChatModelCapsule({ assistantId, onClosed }: ChatModelCapsuleProps) {
  const { chat, settingsFields } = useTexts()
  const settings = useAtomValue(agentSettingsProvider)
  const agentName = useAgentName(assistantId)
  const [browsedId, setBrowsedId] = useState<string>()
  const [offered, setOffered] = useState<OfferedModels>('loading')
  const latestReading = useRef(0)
  const openMenu = useRef(() => {})
  if (!settings) return undefined

  const assistant = settings.assistants.find(({ id }) => id === assistantId)
  const state = { settings, assistant }
  const provider = settings.providers.find(({ id }) => id === browsedId)

  const browse = async (id: string) => {
    const reading = ++latestReading.current
    setBrowsedId(id)
    setOffered('loading')
    const browsed = store.get(agentSettingsProvider)?.providers.find((each) => each.id === id)
    if (!browsed || !canBeAsked(browsed)) return
    const models = await agentConfigRepository.listProviderModels(id)
    if (reading === latestReading.current) setOffered(models.outcome === 'success' ? models.value : 'failed')
  }
  const leaveProvider = () => {
    latestReading.current++
    setBrowsedId(undefined)
  }
  const addProvider = async () => {
    const added = await openProviderTemplatePicker()
    if (!added) return
    void browse(added.id)
    requestAnimationFrame(() => openMenu.current())
  }
  const entries = provider
    ? buildProviderPage(state, {
        provider,
        offered,
        goBack: leaveProvider,
        reload: () => void browse(provider.id),
      })
    : buildProviderListPage(state, {
        browse: (id) => void browse(id),
        addProvider: () => void addProvider(),
      })
  const model = currentModel(state)
  const modelName = model?.displayName ?? settingsFields.unset
  return (
    <FeatureGuideTarget guide={providerGuide} isEnabled={!model}>
      <GlassMenuButton
        entries={entries}
        menuWidth={300}
        buttonAnchor="bottomLeft"
        menuAnchor="topLeft"
        onClosed={() => {
          leaveProvider()
          onClosed?.()
        }}
        triggerBuilder={(open) => {
          openMenu.current = open
          return (
            <PressableBox
              className={styles.capsule}
              borderRadius={16}
              aria-label={`${chat.model.selectTitle}: ${modelName}`}
              data-testid="chat-model-capsule"
              onTap={open}
            >
              <span className={styles.names}>
                {assistantId !== 'assistant' && (
                  <small data-testid={`chat-agent-mode-${assistantId}`}>{agentName}</small>
                )}
                <b>{modelName}</b>
              </span>
              <ChevronDown aria-hidden size={12} />
            </PressableBox>
          )
        }}
      />
    </FeatureGuideTarget>
  )
}

import { useAtomValue } from 'jotai'
import { ChevronRight } from 'lucide-react'
import type { AgentModelConfig } from '../../../../protocol/agent_config.ts'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { openModelEditor } from '../models/ModelEditor.tsx'
import type { ProviderWizard } from './provider_wizard.ts'
import styles from './SelectedModels.module.css'

interface SelectedModelsProps {
  readonly wizard: ProviderWizard
  readonly canChange: boolean
}

export function SelectedModels({ wizard, canChange }: SelectedModelsProps) {
  const texts = useTexts().agentSettings.connectionWizard
  const { models: discovered } = useAtomValue(wizard.discovery)
  const suggestionFor = ({ providerModel }: AgentModelConfig) =>
    discovered.find(({ id }) => id === providerModel)
  const { selection } = wizard
  const edit = (model: AgentModelConfig) =>
    openModelEditor({
      model,
      providerId: wizard.providerId,
      onSave: async (changed) => selection.change(changed),
    })
  return (
    <SettingsSection>
      {useAtomValue(selection.models).map((model) => {
        const suggestion = suggestionFor(model)
        return (
          <div key={model.id} data-testid={`agent-provider-selected-${model.providerModel}`}>
            <SettingsRow
              title={model.displayName}
              subtitle={model.providerModel}
              {...(canChange && {
                onTap: () => void edit(model),
                trailing: <ChevronRight aria-hidden size={16} />,
              })}
            />
            {canChange && suggestion && (
              <PressableBox
                className={styles.restore}
                borderRadius={8}
                onTap={() => selection.restoreSuggestion(model, suggestion)}
                data-testid={`agent-provider-restore-suggestion-${model.providerModel}`}
              >
                {texts.restoreSuggestion}
              </PressableBox>
            )}
          </div>
        )
      })}
    </SettingsSection>
  )
}

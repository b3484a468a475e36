import { useAtomValue } from 'jotai'
import { ChevronRight } from 'lucide-react'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { pushPageOfPanel } from '../../../design/routes/framed_page.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { AiPage } from '../AiPage.tsx'
import { type AiSettingsState, agentSettingsProvider } from '../configuration/ai_settings.ts'
import { openModelEditor } from '../models/ModelEditor.tsx'
import styles from './AiAssistantsPage.module.css'
import { openModelPicker } from './AssistantModelPicker.tsx'
import { AssistantsSection } from './AssistantsSection.tsx'
import { assistantName } from './assistant_name.ts'

/** Resolves when the person has left it. */
export function openAssistantsPage(): Promise<void> {
  return pushPageOfPanel(() => <AiAssistantsPage />)
}

/** Which model each assistant uses. */
function AiAssistantsPage() {
  const texts = useTexts().agentSettings
  const page = useGlassModal()
  const settings = useAtomValue(agentSettingsProvider)
  return (
    <AiPage
      title={texts.agentSection}
      onBack={() => page.close()}
      closeKey="agent-model-settings-close"
      data-testid="agent-model-settings-page"
    >
      {settings ? (
        <>
          <p className={styles.hint}>{texts.connectionWizard.agentModelsHint}</p>
          <AssistantsSection settings={settings} onChosen={(assistant) => void openModelPicker(assistant)} />
          <ModelParameters settings={settings} />
        </>
      ) : (
        <Spinner />
      )}
    </AiPage>
  )
}

/** Assistants with one model share its parameters. */
function ModelParameters({ settings: { assistants, models } }: { readonly settings: AiSettingsState }) {
  const texts = useTexts().agentSettings.connectionWizard
  const used = assistants.flatMap((assistant) => {
    const model = models.find(({ id }) => id === assistant.modelId)
    return model ? [{ assistant, model }] : []
  })
  return (
    <SettingsSection header={texts.modelParameters}>
      {used.map(({ assistant, model }) => (
        <SettingsRow
          key={assistant.id}
          title={assistantName(assistant)}
          subtitle={model.displayName}
          trailing={<ChevronRight aria-hidden size={16} />}
          onTap={() => void openModelEditor({ model, providerId: model.providerId })}
          data-testid={`agent-model-parameters-${assistant.id}`}
        />
      ))}
    </SettingsSection>
  )
}

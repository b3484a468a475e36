import { useAtomValue } from 'jotai'
import { useState } from 'react'
import type { AgentModelConfig } from '../../../../protocol/agent_config.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { BrowserSettingsFieldGroup } from '../../../design/form/BrowserSettingsFieldGroup.tsx'
import { SettingsFormFooter } from '../../../design/form/SettingsFormFooter.tsx'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { pushPageOfPanel } from '../../../design/routes/framed_page.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { AiPage } from '../AiPage.tsx'
import { agentSettingsProvider, aiSettings } from '../configuration/ai_settings.ts'
import { presentSaveOutcome } from '../configuration/present_outcome.ts'
import { confirmDeleteConfiguration } from '../configuration/removal.tsx'
import { AdvancedFields } from './AdvancedFields.tsx'
import { ModelCapabilityPicker } from './ModelCapabilityPicker.tsx'
import styles from './ModelEditor.module.css'
import { advancedFields, basicFields, isWhole, type ModelTexts, modelFrom, textsOf } from './model_form.ts'

interface ModelEditorProps {
  /** The model to edit; absent for a new one. */
  readonly model?: AgentModelConfig
  /** The provider that a new model belongs to. */
  readonly providerId?: string
  /** What deleting the model does to the assistants. */
  readonly removalImpact?: string | undefined
  /** Takes the model in place of the core, which then has nothing to delete either. */
  readonly onSave?: (model: AgentModelConfig) => Promise<OperationResult<void>>
}

export function openModelEditor(props: ModelEditorProps): Promise<void> {
  return pushPageOfPanel(() => <ModelEditor {...props} />, { isDialog: true })
}

function ModelEditor({ model, providerId = '', removalImpact, onSave }: ModelEditorProps) {
  const texts = useTexts().agentSettings
  const page = useGlassModal()
  const { providers = [], busy: isBusy = false } = useAtomValue(agentSettingsProvider) ?? {}
  const [typed, setTyped] = useState<ModelTexts>(() => textsOf(model, providerId))
  const [capabilities, setCapabilities] = useState(model?.capabilities ?? { entries: [] })
  const [isInvalid, setIsInvalid] = useState(false)
  const fieldGroup = {
    values: typed,
    onChanged: (key: string, value: unknown) => setTyped({ ...typed, [key]: `${value ?? ''}` }),
    showValidation: true,
  }
  const save = async () => {
    const changed = modelFrom(typed, capabilities)
    setIsInvalid(!changed)
    if (!changed) return
    const { saveModelFailed, createModelFailed } = currentTranslations().agentSettings
    const store = onSave ?? (model ? aiSettings.updateModel : aiSettings.addModel)
    if (presentSaveOutcome(await store(changed), model ? saveModelFailed : createModelFailed)) page.close()
  }
  const remove = async (removed: AgentModelConfig) => {
    if (!(await confirmDeleteConfiguration(removed.displayName, removalImpact))) return
    const result = await aiSettings.removeModel(removed.id)
    if (presentSaveOutcome(result, currentTranslations().agentSettings.deleteModelFailed)) page.close()
  }
  return (
    <AiPage
      title={model ? texts.editModelTitle : texts.createModelTitle}
      onBack={() => page.close()}
      closeKey="agent-model-editor-close"
      data-testid="agent-model-editor"
    >
      {model && <p className={styles.id}>{`${texts.immutableId}：${model.id}`}</p>}
      <BrowserSettingsFieldGroup
        {...fieldGroup}
        section={{ title: '', fields: basicFields(texts, model === undefined) }}
      />
      <AdvancedFields>
        <BrowserSettingsFieldGroup
          {...fieldGroup}
          section={{
            title: texts.advancedToggle,
            fields: advancedFields(texts, providerId ? [] : providers),
          }}
          showHeader
        />
      </AdvancedFields>
      <ModelCapabilityPicker capabilities={capabilities} onChanged={setCapabilities} />
      {isInvalid && (
        <p role="alert" className={styles.failure}>
          {texts.invalidModelParameters}
        </p>
      )}
      <SettingsFormFooter canSave={isWhole(typed)} isSaving={isBusy} onSave={() => void save()} />
      {model && !onSave && (
        <GlassActionButton
          label={texts.delete}
          width="100%"
          contentColour="var(--danger-text)"
          onPressed={isBusy ? undefined : () => void remove(model)}
          data-testid="agent-model-delete-button"
        />
      )}
    </AiPage>
  )
}

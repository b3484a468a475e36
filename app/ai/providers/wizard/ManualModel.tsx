import { useRef, useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { FieldFrame } from '../../../design/form/FieldFrame.tsx'
import { SettingsTextFieldBox } from '../../../design/form/SettingsTextFieldBox.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import {
  discoveryFailureText,
  type ProviderModelDiscoveryFailure,
} from '../configuration/provider_failure.ts'
import styles from './ManualModel.module.css'
import type { ProviderWizard } from './provider_wizard.ts'

/** For a model that the provider has but doesn't list. */
export function ManualModel({ wizard }: { readonly wizard: ProviderWizard }) {
  const texts = useTexts().agentSettings
  const [text, setText] = useState('')
  const [failure, setFailure] = useState<ProviderModelDiscoveryFailure>()
  const typed = useRef('')
  const type = (next: string) => {
    typed.current = next.trim()
    setText(next)
    setFailure(undefined)
  }
  const add = async () => {
    const id = text.trim()
    const answer = await wizard.addManualModel(id, () => typed.current === id)
    if (answer === 'added') type('')
    else if (answer) setFailure(answer)
  }
  const canAdd = text.trim() !== ''
  return (
    <SettingsSection>
      <FieldFrame label={texts.fields.providerModel} message={failure && discoveryFailureText(failure)}>
        <form
          className={styles.line}
          onSubmit={(event) => {
            event.preventDefault()
            if (canAdd) void add()
          }}
        >
          <SettingsTextFieldBox
            label={texts.fields.providerModel}
            placeholder={texts.fields.providerModelPlaceholder}
            value={text}
            onChanged={type}
            data-testid="agent-provider-manual-model"
          />
          <GlassActionButton
            label={texts.connectionWizard.manualModel}
            height={40}
            onPressed={canAdd ? () => void add() : undefined}
            data-testid="agent-provider-add-manual-model"
          />
        </form>
      </FieldFrame>
    </SettingsSection>
  )
}

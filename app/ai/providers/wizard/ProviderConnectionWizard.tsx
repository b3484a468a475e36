import { useAtomValue } from 'jotai'
import { type ReactNode, useEffect, useState } from 'react'
import type { ProviderConfigInput } from '../../../../protocol/agent_config.ts'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { PageNavigator } from '../../../design/routes/PageNavigator.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { agentSettingsProvider, aiSettings } from '../configuration/ai_settings.ts'
import { presentSaveOutcome } from '../configuration/present_outcome.ts'
import { confirmDeleteConfiguration } from '../configuration/removal.tsx'
import { ConnectionStep as ConnectionStepContent } from './ConnectionStep.tsx'
import { ModelsStep } from './ModelsStep.tsx'
import type { ProviderTemplate } from './provider_templates.ts'
import { type ConnectionStep, connectionSteps, ProviderWizard } from './provider_wizard.ts'
import { CompletedStep, ReviewStep } from './ReviewStep.tsx'
import { WizardStepPage } from './WizardStepPage.tsx'

/** What the wizard ends with once the provider is stored. */
export interface ProviderWizardResult {
  readonly provider: ProviderConfigInput
  /** The person wants to go on to the assistants. */
  readonly opensAssistants: boolean
}

export interface ProviderConnectionWizardProps {
  /** Absent for a new provider. */
  readonly existing?: ProviderConfigInput | undefined
  readonly template?: ProviderTemplate | undefined
  /** What deleting the provider does to others. */
  readonly removalImpact?: string | undefined
}

/** From the address of a provider to its stored models, one page for each step. */
export function ProviderConnectionWizard({
  existing,
  template,
  removalImpact,
}: ProviderConnectionWizardProps) {
  const page = useGlassModal<ProviderWizardResult>()
  const [wizard] = useState(() => new ProviderWizard(existing, template))
  useEffect(() => () => wizard.leave(), [wizard])
  const finish = (opensAssistants: boolean) => page.close({ provider: wizard.input(), opensAssistants })
  const goBack = (step: ConnectionStep) => {
    // What is being saved is what the person sees.
    if (store.get(agentSettingsProvider)?.busy) return
    if (step === 'connection') page.close()
    else if (step === 'completed') finish(false)
    else wizard.goBack(step)
  }
  const remove = async () => {
    if (!(await confirmDeleteConfiguration(store.get(wizard.connection).name, removalImpact))) return
    const result = await aiSettings.removeProvider(wizard.providerId)
    if (presentSaveOutcome(result, currentTranslations().agentSettings.deleteProviderFailed)) page.close()
  }
  const contents: Readonly<Record<ConnectionStep, ReactNode>> = {
    connection: <ConnectionStepContent wizard={wizard} onDelete={existing && (() => void remove())} />,
    models: <ModelsStep wizard={wizard} />,
    review: <ReviewStep wizard={wizard} />,
    completed: <CompletedStep wizard={wizard} onFinish={finish} />,
  }
  const pageOf = (step: ConnectionStep) => ({
    key: step,
    content: (
      <WizardStepPage step={step} onBack={() => goBack(step)}>
        {contents[step]}
      </WizardStepPage>
    ),
  })
  const [, ...further] = connectionSteps.slice(0, connectionSteps.indexOf(useAtomValue(wizard.step)) + 1)
  return (
    <PageNavigator
      pages={[pageOf('connection'), ...further.map(pageOf)]}
      onPop={(step) => goBack(step as ConnectionStep)}
    />
  )
}

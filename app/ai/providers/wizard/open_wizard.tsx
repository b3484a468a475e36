import type { ProviderConfigInput } from '../../../../protocol/agent_config.ts'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { pushPageOfPanel } from '../../../design/routes/framed_page.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { AiPage } from '../AiPage.tsx'
import { openAssistantsPage } from '../assistants/AiAssistantsPage.tsx'
import {
  ProviderConnectionWizard,
  type ProviderConnectionWizardProps,
  type ProviderWizardResult,
} from './ProviderConnectionWizard.tsx'
import { ProviderTemplateList } from './ProviderTemplateList.tsx'

/** Resolves when the person has left the wizard and whatever it led to. */
export async function openProviderWizard(props: ProviderConnectionWizardProps = {}): Promise<void> {
  const result = await runWizard(props)
  if (result?.opensAssistants) await openAssistantsPage()
}

function runWizard(props: ProviderConnectionWizardProps): Promise<ProviderWizardResult | undefined> {
  return pushPageOfPanel<ProviderWizardResult>(() => <ProviderConnectionWizard {...props} />)
}

/** Connects a new provider. Resolves with it, unless the person went on to the assistants. */
export async function openProviderTemplatePicker(): Promise<ProviderConfigInput | undefined> {
  const result = await pushPageOfPanel<ProviderWizardResult>(() => <ProviderTemplatePicker />)
  if (!result?.opensAssistants) return result?.provider
  await openAssistantsPage()
  return undefined
}

function ProviderTemplatePicker() {
  const page = useGlassModal<ProviderWizardResult>()
  return (
    <AiPage
      title={useTexts().agentSettings.templateListTitle}
      onBack={() => page.close()}
      closeKey="agent-provider-template-close"
      data-testid="agent-provider-template-page"
    >
      <ProviderTemplateList
        onChosen={async (template) => {
          const result = await runWizard({ template })
          if (result) page.close(result)
        }}
      />
    </AiPage>
  )
}

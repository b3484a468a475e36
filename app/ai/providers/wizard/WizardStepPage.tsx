import type { ReactNode } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { AiPage } from '../AiPage.tsx'
import type { ConnectionStep } from './provider_wizard.ts'

interface WizardStepPageProps {
  readonly step: ConnectionStep
  readonly onBack: () => void
  readonly children: ReactNode
}

export function WizardStepPage({ step, onBack, children }: WizardStepPageProps) {
  const key = `agent-provider-step-${step}`
  return (
    <AiPage
      title={useTexts().agentSettings.connectionWizard[step]}
      onBack={onBack}
      closeKey={`${key}-back`}
      bodyKey={key}
    >
      {children}
    </AiPage>
  )
}

import { ChevronDown, ChevronUp } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { useTexts } from '../../../l10n/l10n.ts'

/** What few people need, behind a row that shows it. */
export function AdvancedFields({ children }: { readonly children: ReactNode }) {
  const [isExpanded, setIsExpanded] = useState(false)
  const Arrow = isExpanded ? ChevronUp : ChevronDown
  return (
    <>
      {isExpanded && children}
      <SettingsSection>
        <SettingsRow
          title={useTexts().agentSettings.advancedToggle}
          trailing={<Arrow aria-hidden size={16} />}
          onTap={() => setIsExpanded(!isExpanded)}
          data-testid={`agent-settings-advanced-${isExpanded ? 'collapse' : 'toggle'}`}
        />
      </SettingsSection>
    </>
  )
}

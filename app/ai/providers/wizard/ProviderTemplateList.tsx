import { ChevronRight, Wrench } from 'lucide-react'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { ProviderLetterAvatar } from '../settings/ProviderLetterAvatar.tsx'
import styles from './ProviderTemplateList.module.css'
import { type ProviderTemplate, providerTemplates } from './provider_templates.ts'

interface ProviderTemplateListProps {
  /** With none the person describes the provider alone. */
  readonly onChosen: (template?: ProviderTemplate) => void
}

export function ProviderTemplateList({ onChosen }: ProviderTemplateListProps) {
  const texts = useTexts().agentSettings
  const arrow = <ChevronRight aria-hidden size={16} />
  return (
    <div className={styles.list}>
      <SettingsSection>
        {providerTemplates.map((template) => (
          <SettingsRow
            key={template.id}
            title={template.name}
            subtitle={texts.templateDescriptions[template.id]}
            leading={<ProviderLetterAvatar name={template.name} />}
            trailing={arrow}
            onTap={() => onChosen(template)}
            data-testid={`agent-provider-template-${template.id}`}
          />
        ))}
      </SettingsSection>
      <SettingsSection>
        <SettingsRow
          title={texts.templateCustom}
          subtitle={texts.templateCustomSubtitle}
          leading={
            <span className={styles.icon}>
              <Wrench aria-hidden size={20} />
            </span>
          }
          trailing={arrow}
          onTap={() => onChosen()}
          data-testid="agent-provider-template-custom"
        />
      </SettingsSection>
    </div>
  )
}

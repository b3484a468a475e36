import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import styles from './SettingsFormFooter.module.css'

interface SettingsFormFooterProps {
  readonly canSave: boolean
  readonly isSaving: boolean
  readonly onSave: () => void
  /** What came of it, below the button. */
  readonly status?: ReactNode
  /** Further sections, above the button. */
  readonly children?: ReactNode
}

/** The end of a form that is saved as a whole. */
export function SettingsFormFooter({ canSave, isSaving, onSave, status, children }: SettingsFormFooterProps) {
  const texts = useTexts().settingsFields
  return (
    <footer className={styles.footer}>
      {children}
      <GlassActionButton
        icon={isSaving ? undefined : Check}
        label={isSaving ? texts.saving : texts.save}
        width="100%"
        data-testid="browser-settings-form-save-button"
        onPressed={canSave && !isSaving ? onSave : undefined}
      />
      {status}
    </footer>
  )
}

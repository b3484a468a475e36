import { useTexts } from '../../l10n/l10n.ts'
import { SettingsSection } from '../lists/SettingsSection.tsx'
import { SettingsFieldRow, type SettingsFieldRowProps } from './SettingsFieldRow.tsx'
import {
  type BrowserSettingsSection,
  type FieldValue,
  type FormValues,
  fieldValue,
} from './settings_field.ts'

interface BrowserSettingsFieldGroupProps extends Pick<SettingsFieldRowProps, 'showValidation' | 'compact'> {
  readonly section: BrowserSettingsSection
  readonly values?: FormValues
  readonly onChanged: (key: string, value: FieldValue) => void
  readonly showHeader?: boolean
}

/** A card with one row for each field. Whoever shows it keeps the values. */
export function BrowserSettingsFieldGroup({
  section: { title, fields },
  values = {},
  onChanged,
  showHeader = false,
  ...look
}: BrowserSettingsFieldGroupProps) {
  const texts = useTexts().settingsFields
  return (
    <SettingsSection {...(showHeader && { header: title || texts.fields })}>
      {fields.map((field) => (
        <SettingsFieldRow
          {...look}
          key={field.key}
          field={field}
          value={fieldValue(field, values)}
          onChanged={(value) => onChanged(field.key, value)}
        />
      ))}
    </SettingsSection>
  )
}

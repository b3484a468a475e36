import { SettingsFieldRow } from '../../design/form/SettingsFieldRow.tsx'
import { type EnumerationField, enumerationField, memberOf } from '../../design/form/settings_field.ts'

interface EnumerationRowProps<Member extends string> {
  readonly field: EnumerationField<Member>
  readonly onChosen: (member: Member) => void
}

/** A setting that is one of a few. */
export function EnumerationRow<Member extends string>({
  field: names,
  onChosen,
}: EnumerationRowProps<Member>) {
  const field = enumerationField(names)
  return (
    <SettingsFieldRow
      field={field}
      value={field.value}
      onChanged={(value) => {
        const chosen = memberOf(names.members, value)
        if (chosen !== undefined) onChosen(chosen)
      }}
    />
  )
}

import type { ReactNode } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import { SegmentedTabStrip } from '../controls/SegmentedTabStrip.tsx'
import { BrowserSettingsOptionPicker } from './BrowserSettingsOptionPicker.tsx'
import { FieldFrame } from './FieldFrame.tsx'
import { NumberField } from './NumberField.tsx'
import { SettingsChoiceList } from './SettingsChoiceList.tsx'
import { SettingsMultiChoiceChips } from './SettingsMultiChoiceChips.tsx'
import { SettingsNumberStepper } from './SettingsNumberStepper.tsx'
import { SettingsSliderField } from './SettingsSliderField.tsx'
import { SettingsTextFieldBox } from './SettingsTextFieldBox.tsx'
import { SettingToggleControl } from './SettingToggleControl.tsx'
import { StringListEditor } from './StringListEditor.tsx'
import { type BrowserSettingsField, type FieldValue, validationMessage } from './settings_field.ts'

export interface SettingsFieldRowProps {
  readonly field: BrowserSettingsField
  readonly value: FieldValue
  readonly onChanged: (value: FieldValue) => void
  /** Says below the field what is wrong with its value. */
  readonly showValidation?: boolean
  /** Smaller type and less room. */
  readonly compact?: boolean
}

/** One field of a form: what it is about, and whatever edits its kind of value. */
export function SettingsFieldRow({
  field,
  value,
  onChanged,
  showValidation = false,
  compact = false,
}: SettingsFieldRowProps) {
  return (
    <FieldFrame
      label={field.label}
      description={field.description}
      message={showValidation ? validationMessage(field, value) : undefined}
      isBeside={field.kind === 'switcher' || field.kind === 'dropdown'}
      compact={compact}
      onPressed={field.kind === 'switcher' ? () => onChanged(value !== true) : undefined}
      data-testid={`browser-settings-field-${field.key}`}
    >
      <FieldEditor {...{ field, value, onChanged }} />
    </FieldFrame>
  )
}

type FieldEditorProps = Pick<SettingsFieldRowProps, 'field' | 'value' | 'onChanged'>

/** A value of another kind counts as none. */
function FieldEditor({ field, value, onChanged }: FieldEditorProps): ReactNode {
  const { kind, key, label, placeholder, options = [] } = field
  const texts = useTexts().settingsFields
  const text = typeof value === 'string' ? value : ''
  const number = typeof value === 'number' ? value : undefined
  const list = typeof value === 'object' ? value : []
  switch (kind) {
    case 'text':
    case 'password':
    case 'textarea':
      return (
        <SettingsTextFieldBox
          label={label}
          placeholder={placeholder ?? texts.inputPlaceholder({ label })}
          value={text}
          onChanged={onChanged}
          isObscured={kind === 'password'}
          lines={kind === 'textarea' ? 4 : 1}
        />
      )
    case 'switcher':
    case 'checkbox':
      return <SettingToggleControl style={kind} label={label} value={value === true} onChanged={onChanged} />
    case 'dropdown':
      return (
        <BrowserSettingsOptionPicker
          label={label}
          options={options}
          value={text}
          onChanged={onChanged}
          keyPrefix={`browser-settings-field-${key}`}
        />
      )
    case 'segmented':
      return (
        <SegmentedTabStrip
          label={label}
          segments={options}
          selectedIndex={options.findIndex((option) => option.value === value)}
          onChanged={(chosen) => onChanged(options[chosen]?.value)}
        />
      )
    case 'choice':
      return <SettingsChoiceList options={options} value={text} onChanged={onChanged} />
    case 'slider':
      return <SettingsSliderField label={label} value={number ?? 0} onChanged={onChanged} />
    case 'stepper':
      return <SettingsNumberStepper label={label} value={number ?? 0} onChanged={onChanged} />
    case 'number':
      return <NumberField label={label} placeholder={placeholder} value={number} onChanged={onChanged} />
    case 'multiChoice':
      return <SettingsMultiChoiceChips options={options} selected={list} onChanged={onChanged} />
    case 'stringList':
      return <StringListEditor label={label} placeholder={placeholder} items={list} onChanged={onChanged} />
  }
}

import { GlassMenuButton } from '../menus/GlassMenuButton.tsx'
import { SettingsPickerTrigger } from './SettingsPickerTrigger.tsx'
import type { BrowserSettingsOption } from './settings_field.ts'

interface BrowserSettingsOptionPickerProps {
  /** What is chosen here, for a screen reader. */
  readonly label: string
  readonly options: readonly BrowserSettingsOption[]
  /** Shown as it is when no option has it. */
  readonly value: string
  readonly onChanged: (value: string) => void
  /** The keys of the pill and of the menu's rows begin with it. */
  readonly keyPrefix: string
}

/** What is longer would lose its end. */
const roomyLength = 14

export function BrowserSettingsOptionPicker({
  label,
  options,
  value: current,
  onChanged,
  keyPrefix,
}: BrowserSettingsOptionPickerProps) {
  return (
    <GlassMenuButton
      buttonAnchor="bottomRight"
      menuWidth={options.some(({ label }) => label.length > roomyLength) ? 320 : 180}
      triggerBuilder={(open) => (
        <SettingsPickerTrigger
          label={options.find(({ value }) => value === current)?.label ?? current}
          name={label}
          onOpen={open}
          data-testid={`${keyPrefix}-trigger`}
        />
      )}
      entries={options.map(({ value, label }) => ({
        id: `${keyPrefix}-option-${value}`,
        title: label,
        rowHeight: 44,
        titleMaxLines: 2,
        selected: value === current,
        onSelected: () => onChanged(value),
      }))}
    />
  )
}

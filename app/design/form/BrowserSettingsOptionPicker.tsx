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
  /** The side that the menu keeps to. */
  readonly side?: 'left' | 'right'
}

/** What is longer needs more room than the usual menu has. */
const usualLength = 12
const wideLetters = /[\u2e80-\u9fff\uac00-\ud7a3\uf900-\ufaff\uff00-\uff60]/g
const lengthOf = (label: string) => label.length + (label.match(wideLetters)?.length ?? 0)

export function BrowserSettingsOptionPicker({
  label,
  options,
  value: current,
  onChanged,
  keyPrefix,
  side = 'right',
}: BrowserSettingsOptionPickerProps) {
  return (
    <GlassMenuButton
      buttonAnchor={side === 'left' ? 'bottomLeft' : 'bottomRight'}
      menuWidth={options.some(({ label }) => lengthOf(label) > usualLength) ? undefined : 180}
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

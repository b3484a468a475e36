import { Check } from 'lucide-react'
import { Checkbox } from 'react-aria-components/Checkbox'
import { GlassSwitch } from '../controls/GlassSwitch.tsx'
import styles from './SettingToggleControl.module.css'

interface SettingToggleControlProps {
  readonly value: boolean
  readonly style: 'switcher' | 'checkbox'
  readonly onChanged: (value: boolean) => void
  readonly label: string
  readonly 'data-testid'?: string | undefined
}

export function SettingToggleControl({ value, style, onChanged, label, ...key }: SettingToggleControlProps) {
  if (style === 'switcher') return <GlassSwitch {...key} value={value} onChanged={onChanged} label={label} />
  return (
    <Checkbox
      {...key}
      className={styles.area ?? ''}
      isSelected={value}
      onChange={onChanged}
      aria-label={label}
    >
      <span className={styles.box}>
        <Check aria-hidden size={16} strokeWidth={2.5} />
      </span>
    </Checkbox>
  )
}

import { Switch } from 'react-aria-components/Switch'
import styles from './GlassSwitch.module.css'

interface GlassSwitchProps {
  readonly value: boolean
  /** A switch without it can't be turned. */
  readonly onChanged?: ((isOn: boolean) => void) | undefined
  /** What it switches, for a screen reader. In a `SettingsRow` that is the row's title. */
  readonly label?: string
  readonly 'data-testid'?: string
}

export function GlassSwitch({ value, onChanged, label, ...rest }: GlassSwitchProps) {
  return (
    <Switch
      {...rest}
      {...(label && { 'aria-label': label })}
      className={styles.switch ?? ''}
      isSelected={value}
      isDisabled={!onChanged}
      {...(onChanged && { onChange: onChanged })}
    >
      <span className={styles.track} />
    </Switch>
  )
}

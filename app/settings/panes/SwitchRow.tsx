import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { FieldFrame } from '../../design/form/FieldFrame.tsx'

interface SwitchRowProps {
  readonly title: string
  /** None when it is empty. */
  readonly subtitle: string
  readonly value: boolean
  /** None while it can't be turned. */
  readonly onChanged: ((value: boolean) => void) | undefined
  readonly rowKey?: string
  readonly switchKey: string
}

/** A setting that is on or off, under keys of its own. */
export function SwitchRow({ title, subtitle, value, onChanged, rowKey, switchKey }: SwitchRowProps) {
  return (
    <FieldFrame
      label={title}
      description={subtitle}
      isBeside
      onPressed={onChanged && (() => onChanged(!value))}
      data-testid={rowKey}
    >
      <GlassSwitch value={value} onChanged={onChanged} label={title} data-testid={switchKey} />
    </FieldFrame>
  )
}

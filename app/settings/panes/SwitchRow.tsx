import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { FieldFrame } from '../../design/form/FieldFrame.tsx'

interface SwitchRowProps {
  readonly title: string
  /** None when it is empty. */
  readonly subtitle: string
  readonly value: boolean
  readonly onChanged: (value: boolean) => void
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
      onPressed={() => onChanged(!value)}
      data-testid={rowKey}
    >
      <GlassSwitch value={value} onChanged={onChanged} label={title} data-testid={switchKey} />
    </FieldFrame>
  )
}

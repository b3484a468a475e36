import { PressableBox } from '../../design/press/PressableBox.tsx'
import styles from './LinkButton.module.css'

interface LinkButtonProps {
  readonly label: string
  readonly onPressed: (() => void) | undefined
  readonly isQuiet?: boolean
  readonly 'data-testid': string
}

/** What else can be done from here. */
export function LinkButton({ label, onPressed, isQuiet, ...rest }: LinkButtonProps) {
  return (
    <PressableBox
      {...rest}
      className={styles.link}
      borderRadius={10}
      data-quiet={isQuiet || undefined}
      onTap={onPressed}
    >
      {label}
    </PressableBox>
  )
}

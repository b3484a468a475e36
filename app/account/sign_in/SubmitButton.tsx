import { ArrowRight } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './SubmitButton.module.css'

interface SubmitButtonProps {
  readonly label: string
  readonly isBusy: boolean
  readonly onPressed: (() => void) | undefined
  readonly isDestructive?: boolean
  readonly 'data-testid': string
}

/** The one button of a form that leads on. */
export function SubmitButton({ label, isBusy, onPressed, isDestructive, ...rest }: SubmitButtonProps) {
  const processing = useTexts().browser.auth.processing
  return (
    <>
      <GlassActionButton
        {...rest}
        width="100%"
        height={52}
        cornerRadius={18}
        background={isDestructive ? 'var(--danger)' : 'var(--strong-action)'}
        contentColour={isDestructive ? 'var(--on-danger)' : 'var(--on-strong-action)'}
        onPressed={isBusy ? undefined : onPressed}
      >
        <span className={styles.label}>{isBusy ? processing : label}</span>
        {!isBusy && <ArrowRight aria-hidden size={18} />}
      </GlassActionButton>
      {/* With it Enter submits, whatever the form holds. */}
      <button type="submit" hidden />
    </>
  )
}

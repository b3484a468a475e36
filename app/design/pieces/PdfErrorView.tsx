import { FileText, RefreshCw } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import styles from './PdfErrorView.module.css'

interface PdfErrorViewProps {
  readonly message: string
  /** Where asking once more may help. */
  readonly onRetry?: (() => void) | undefined
}

/** In place of a document that cannot be shown. */
export function PdfErrorView({ message, onRetry }: PdfErrorViewProps) {
  const texts = useTexts().app
  return (
    <div role="alert" className={styles.view}>
      <FileText aria-hidden size={40} strokeWidth={1.5} />
      {message}
      {onRetry && <GlassActionButton icon={RefreshCw} label={texts.retry} onPressed={onRetry} />}
    </div>
  )
}

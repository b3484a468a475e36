import { FileText } from 'lucide-react'
import styles from './PdfErrorView.module.css'

/** In place of a document that cannot be shown. */
export function PdfErrorView({ message }: { readonly message: string }) {
  return (
    <div role="alert" className={styles.view}>
      <FileText aria-hidden size={40} strokeWidth={1.5} />
      {message}
    </div>
  )
}

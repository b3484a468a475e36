import { Check, Link } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { pair, useTexts } from '../../../l10n/l10n.ts'
import { SiteIcon } from '../../site_icons/SiteIcon.tsx'
import styles from './ShareSheet.module.css'

interface ShareSheetProps {
  readonly url: string
  readonly title: string
  /** Copied in place of the bare address. */
  readonly text?: string
}

export function ShareSheet({ url, title, text = url }: ShareSheetProps) {
  const texts = useTexts().browser.workspace
  const [isCopied, setIsCopied] = useState(false)
  const copy = async () => {
    await navigator.clipboard.writeText(text)
    setIsCopied(true)
  }
  return (
    <div className={styles.sheet} data-testid="browser-share-sheet">
      <div className={styles.page}>
        <SiteIcon url={url} title={title} size={44} />
        <span className={styles.texts}>
          <span className={styles.title}>{title}</span>
          <span className={styles.url}>{url}</span>
        </span>
      </div>
      <GlassActionButton
        icon={isCopied ? Check : Link}
        label={isCopied ? pair('已复制', 'Copied') : texts.copyLink}
        width="100%"
        height={52}
        cornerRadius={20}
        data-testid="browser-share-copy"
        onPressed={() => void copy()}
      />
    </div>
  )
}

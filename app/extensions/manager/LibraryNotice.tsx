import { Cloud } from 'lucide-react'
import { openAccount } from '../../account/account.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './LibraryNotice.module.css'

/** The library belongs to an account. */
export function LibraryNotice() {
  const texts = useTexts().browser.extensions
  return (
    <div className={styles.notice} data-testid="browser-extension-library-locked">
      <Cloud aria-hidden size={28} />
      <p>
        <Phrase>{texts.accountUnavailable}</Phrase>
      </p>
      <GlassActionButton
        icon={Cloud}
        label={texts.cloudEnable}
        onPressed={() => openAccount({ showsCloudSync: true })}
      />
    </div>
  )
}

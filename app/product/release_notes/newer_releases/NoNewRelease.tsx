import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './NoNewRelease.module.css'

/** Why there is no release to show. */
export function NoNewRelease({ message }: { readonly message: string }) {
  const texts = useTexts().releaseNotes
  const dismissEnclosingSheet = useDismissEnclosingSheet()
  return (
    <div className={styles.message} data-testid="release-notes-message">
      <h2>{texts.checkOnline}</h2>
      <p role="status">
        <Phrase>{message}</Phrase>
      </p>
      <GlassActionButton
        label={texts.dismiss}
        data-testid="release-notes-dismiss"
        onPressed={() => void dismissEnclosingSheet()}
      />
    </div>
  )
}

import { Settings } from 'lucide-react'
import { ownPages } from '../browser/tabs/OwnPage.tsx'
import { GlassActionButton } from '../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../l10n/l10n.ts'
import { openBrowserSettings } from '../settings/settings.ts'
import styles from './ReadyPage.module.css'

/** Stands where the start page will be. */
ownPages.add('home', ReadyPage)

export function ReadyPage() {
  const texts = useTexts()
  return (
    <main className={styles.page}>
      <img src="/icon.png" alt="" width={88} height={88} />
      <h1>{texts.app.browserName}</h1>
      <GlassActionButton
        icon={Settings}
        label={texts.settings.dashboard.title}
        data-testid="settings"
        onPressed={() => void openBrowserSettings()}
      />
    </main>
  )
}

import { ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { GlassNavPage } from '../../../design/bars/GlassNavPage.tsx'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { pushPage } from '../../../design/routes/pages.ts'
import { describeErrorForUser } from '../../../l10n/error_messages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './LicencesPage.module.css'
import { type Licence, loadLicences } from './licences.ts'

/** Whose work the browser contains, and on what terms. */
export function LicencesPage({ onBack }: { readonly onBack: () => void }) {
  const texts = useTexts().settings.about
  const [licences, setLicences] = useState<readonly Licence[]>([])
  const [failure, setFailure] = useState<string>()
  useEffect(() => {
    loadLicences().then(setLicences, (error) => setFailure(describeErrorForUser(error)))
  }, [])
  return (
    <GlassNavPage
      title={texts.openSourceLicenses}
      onBack={onBack}
      closeKey="licences-back"
      contentInset={20}
      data-testid="licences-page"
    >
      <div className={styles.column}>
        <header className={styles.head}>
          <img src="/icon.png" alt="" width={48} height={48} />
          <strong>Vexlan</strong>
        </header>
        {failure && <p role="alert">{failure}</p>}
        {licences.length > 0 && (
          <SettingsSection>
            {licences.map((each) => (
              <SettingsRow
                key={`${each.name} ${each.version}`}
                title={each.name}
                subtitle={`${each.version} · ${each.licence}`}
                trailing={<ChevronRight aria-hidden size={14} />}
                onTap={() =>
                  void pushPage((page) => <LicencePage licence={each} onBack={() => page.close()} />)
                }
              />
            ))}
          </SettingsSection>
        )}
      </div>
    </GlassNavPage>
  )
}

interface LicencePageProps {
  readonly licence: Licence
  readonly onBack: () => void
}

function LicencePage({ licence, onBack }: LicencePageProps) {
  return (
    <GlassNavPage title={licence.name} onBack={onBack} contentInset={20} data-testid="licence-page">
      <p className={`${styles.column} ${styles.text}`}>{licence.text}</p>
    </GlassNavPage>
  )
}

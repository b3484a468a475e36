import { type Atom, atom, useAtomValue } from 'jotai'
import { unwrap } from 'jotai/utils'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { appLocaleProvider, useTexts } from '../../l10n/l10n.ts'
import { readTabSecurityState, type TabConnectionSecurity } from '../tabs/tab_security.ts'
import { connectionRows } from './connection_rows.ts'
import styles from './site_information.module.css'

/** Nothing until the page has answered. */
export function connectionSecurityProvider(tabId: string): Atom<TabConnectionSecurity | undefined> {
  return unwrap(atom((get) => readTabSecurityState(get, tabId)))
}

interface ConnectionSecurityProps {
  readonly provider: ReturnType<typeof connectionSecurityProvider>
}

/** How the page in front has come here, and who vouches for its site. */
export function ConnectionSecurity({ provider }: ConnectionSecurityProps) {
  const security = useAtomValue(provider)
  const texts = useTexts().browser.pageMenu.popup
  const locale = useAtomValue(appLocaleProvider)
  return (
    <div className={styles.sheet} data-testid="browser-page-connection-security-sheet">
      {security ? (
        <SettingsSection header={texts.connectionSecurity}>
          {connectionRows(security, texts, locale).map(({ title, value, key }) => (
            <SettingsRow key={title} title={title} subtitle={value} {...(key && { 'data-testid': key })} />
          ))}
        </SettingsSection>
      ) : (
        <p className={styles.message}>{texts.securityLoading}</p>
      )}
    </div>
  )
}

import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { BrowserSiteSettingsChange } from '../../../protocol/preferences.ts'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { SettingsPickerTrigger } from '../../design/form/SettingsPickerTrigger.tsx'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { ListProgress } from '../saved_page/list_states.tsx'
import {
  applySiteSettingsChange,
  isDesktopSite,
  requestDesktopSite,
  type ShownSite,
  siteSettings,
} from './site_in_front.ts'
import styles from './site_information.module.css'

const permissions = ['camera', 'microphone', 'location'] as const

/** What the site may do. */
export function WebsiteSettings({ site }: { readonly site: ShownSite }) {
  const loaded = useAtomValue(useMemo(() => atom((get) => siteSettings(get, site)), [site]))
  const { popup, websiteSettings: texts } = useTexts().browser.pageMenu
  const words = { ask: texts.ask, allow: texts.allow, block: texts.deny }
  const content = () => {
    if (loaded.state === 'loading') return <ListProgress />
    if (loaded.state === 'failed')
      return <p className={styles.message}>{describeErrorForUser(loaded.error)}</p>
    const { settings } = loaded
    const isDesktop = isDesktopSite(site.url, settings)
    return (
      <SettingsSection header={popup.websiteSettingsFor({ host: new URL(site.origin).hostname })}>
        <SettingsRow
          title={popup.requestDesktopWebsite}
          data-testid="browser-website-settings-desktop-site-row"
          trailing={
            <GlassSwitch
              value={isDesktop}
              onChanged={(isWanted) => void requestDesktopSite(site, isWanted)}
              data-testid="browser-website-settings-desktop-site-switch"
            />
          }
        />
        {permissions.map((kind) => (
          <SettingsRow
            key={kind}
            title={texts[kind]}
            data-testid={`browser-website-settings-${kind}-row`}
            trailing={
              <GlassMenuButton
                buttonAnchor="bottomRight"
                menuWidth={180}
                triggerBuilder={(open) => (
                  <SettingsPickerTrigger
                    label={words[settings[kind]]}
                    name={texts[kind]}
                    onOpen={open}
                    data-testid={`browser-website-settings-${kind}-trigger`}
                  />
                )}
                entries={(['ask', 'allow', 'block'] as const).map((permission) => ({
                  id: `browser-website-settings-${kind}-${permission}`,
                  title: words[permission],
                  rowHeight: 44,
                  selected: permission === settings[kind],
                  onSelected: () =>
                    applySiteSettingsChange(site, BrowserSiteSettingsChange.of[kind]({ permission })),
                }))}
              />
            }
          />
        ))}
      </SettingsSection>
    )
  }
  return (
    <div className={styles.sheet} data-testid="browser-website-settings-sheet">
      {content()}
    </div>
  )
}

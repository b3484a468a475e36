import { atom, type Getter } from 'jotai'
import { SlidersHorizontal } from 'lucide-react'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import type { GlassMenuContent } from '../../../design/menus/menu_rows.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { entriesOf, type MenuContribution, withDividers } from './menu_door.ts'

const viewIds = [
  'browser-page-menu-reader-action',
  'browser-page-zoom-action',
  'browser-page-find-action',
  'browser-page-translate-action',
] as const
const toolIds = [
  'browser-page-menu-adapt-webpage-action',
  'browser-page-menu-create-notebook-action',
  'browser-page-menu-join-notebook-action',
  'learning',
  'browser-page-menu-immersive-action',
] as const
const siteToolIds = [
  'browser-page-privacy-report-action',
  'browser-page-connection-security-action',
  'browser-page-request-desktop-site-action',
  'browser-page-extracted-content-preview-action',
  'browser-page-share-pdf-action',
  'browser-page-print-action',
  'browser-page-website-settings-action',
] as const

/** What can be done with the page in front. A feature adds its entry here, from its own folder. */
export const pageMenu = new FeatureDoor<(typeof viewIds | typeof toolIds)[number], MenuContribution>([
  ...viewIds,
  ...toolIds,
])

/** Entries of which nobody knows in advance how many there are. */
export const pageMenuLists = new FeatureDoor<'extensions', (get: Getter) => readonly MenuEntry[]>([
  'extensions',
])

/** The submenu with everything about the page's site. */
export const siteTools = new FeatureDoor<(typeof siteToolIds)[number], MenuContribution>(siteToolIds)

export const pageMenuProvider = atom((get): GlassMenuContent => {
  const groups = [
    { id: 'page-view', entries: entriesOf(get, pageMenu, viewIds) },
    ...pageMenuLists.entries().map(([id, list]) => ({ id, entries: list(get) })),
    { id: 'page-tools', entries: entriesOf(get, pageMenu, toolIds) },
    { id: 'secondary', entries: siteEntries(get) },
  ]
  return { sections: [{ id: 'browser-page-menu-actions', entries: withDividers(groups) }] }
})

function siteEntries(get: Getter) {
  const children = entriesOf(get, siteTools, siteToolIds)
  if (children.length === 0) return []
  const { title } = currentTranslations().browser.pageMenu.websiteSettings
  return [{ id: 'browser-page-secondary-menu-action', title, icon: SlidersHorizontal, children }]
}

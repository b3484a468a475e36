import { atom, type Getter } from 'jotai'
import { LayoutGrid } from 'lucide-react'
import type { GlassMenuContent } from '../../../design/menus/menu_rows.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { showOverview } from '../../scene/scene.ts'
import { type MenuContribution, sectionsOf } from './menu_door.ts'

const layout = {
  bookmark_primary: ['share', 'add_bookmark', 'remove_bookmark', 'downloads', 'extensions'],
  /** Stands as a button below the others. */
  bookmark_secondary: ['new_tab'],
  browser_settings: ['account', 'bookmarks', 'learning', 'settings'],
  'desktop-quick-qa': ['quick-qa'],
} as const
type MainMenuId = (typeof layout)[keyof typeof layout][number]

/** The menu of the whole browser. A feature adds its entry here, from its own folder. */
export const mainMenu = new FeatureDoor<MainMenuId, MenuContribution>(Object.values(layout).flat())

/** What waits for the person behind an entry, while nothing else on the screen says so. */
export const mainMenuCounts = new FeatureDoor<'questions', (get: Getter) => number>(['questions'])
export const mainMenuCountProvider = atom((get) => mainMenuCounts.get('questions')?.(get) ?? 0)

export const mainMenuProvider = atom((get): GlassMenuContent => {
  const sections = sectionsOf(get, mainMenu, layout)
  const allTabs = { id: 'all_tab_list', title: currentTranslations().browser.menu.allTabs, icon: LayoutGrid }
  return { sections, menuWidth: 220, footerActions: [{ ...allTabs, action: showOverview }] }
})

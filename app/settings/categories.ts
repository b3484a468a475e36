import { atom, type Getter } from 'jotai'
import {
  Copy,
  Layers,
  type LucideIcon,
  Paintbrush,
  Settings,
  ShieldCheck,
  SlidersHorizontal,
} from 'lucide-react'
import { findByWords } from '../../protocol/find_by_words.ts'
import { appLocaleProvider, currentTranslations } from '../l10n/l10n.ts'
import {
  type BrowserSettingsPane,
  categoryOrder,
  paneCards,
  rowsOfPane,
  type SettingsCategory,
  type SettingsCategoryId,
  settingsCategories,
  settingsHints,
} from './settings_door.ts'

const sections = () => currentTranslations().settings.sections

settingsCategories.add('general', { title: () => sections().general, icon: SlidersHorizontal })
settingsCategories.add('appearance', { title: () => sections().appearance, icon: Paintbrush })
settingsCategories.add('tabsPerformance', { title: () => sections().tabsPerformance, icon: Copy })
settingsCategories.add('privacy', { title: () => sections().privacy, icon: ShieldCheck })
settingsCategories.add('aiExtensions', { title: () => sections().aiExtensions, icon: Layers })
settingsCategories.add('advanced', { title: () => sections().advanced, icon: Settings })

/** A category as the settings show it now. */
export interface SettingsSectionEntry {
  readonly id: SettingsCategoryId
  /** Names its element. */
  readonly number: number
  readonly groupLabel: string
  readonly title: string
  readonly icon: LucideIcon
  readonly badgeCount: number
  /** None for one that shows a pane. */
  readonly tapAction: (() => void) | undefined
  readonly Page: SettingsCategory['Page']
  /** What holds now. */
  readonly subtitle: string | undefined
  readonly keywords: string
}

/** In the order of the settings; with everything that is chosen and with the language it is new. */
export const settingsEntriesProvider = atom((get): readonly SettingsSectionEntry[] => {
  get(appLocaleProvider)
  return settingsCategories
    .entries()
    .filter(([id, { open }]) => open || (isPane(id) && rowsOfPane(id).length > 0))
    .map(([id, category]) => entryOf(id, category, get))
})

function entryOf(id: SettingsCategoryId, category: SettingsCategory, get: Getter): SettingsSectionEntry {
  const rows = isPane(id) ? rowsOfPane(id) : []
  return {
    id,
    number: categoryOrder.indexOf(id),
    groupLabel: groupLabelOf(id),
    title: category.title(),
    icon: category.icon,
    badgeCount: category.badgeCount?.(get) ?? 0,
    tapAction: category.open,
    Page: category.Page,
    subtitle: rows.map(({ status }) => status?.(get)).findLast((text) => text !== undefined),
    keywords: [category, ...rows].flatMap(({ searchWords }) => searchWords?.() ?? []).join(' '),
  }
}

export function isPane(id: SettingsCategoryId): id is BrowserSettingsPane {
  return id in paneCards
}

function groupLabelOf(id: SettingsCategoryId): string {
  const { settings, storage } = currentTranslations()
  const { general, features, more, dataUsage } = settings.groups
  switch (id) {
    case 'storage':
      return storage.local
    case 'general':
    case 'appearance':
    case 'tabsPerformance':
    case 'defaultBrowser':
      return general
    case 'privacy':
    case 'aiExtensions':
      return features
    case 'thirdPartySharing':
    case 'personalInfo':
      return dataUsage
    default:
      return more
  }
}

interface FoundSettings {
  readonly hits: readonly SettingsSectionEntry[]
  readonly hints: readonly string[]
}

/** Those whose title, status or words hold what is searched, and where the rest of it stands. */
export function searchSettings(entries: readonly SettingsSectionEntry[], query: string): FoundSettings {
  const hints = settingsHints.entries().map(([, hint]) => hint)
  return {
    hits: findByWords(entries, query, ({ title, subtitle = '', keywords }) => [
      `${title} ${subtitle} ${keywords}`,
    ]),
    hints: findByWords(hints, query, ({ searchWords }) => [searchWords()]).map(({ text }) => text()),
  }
}

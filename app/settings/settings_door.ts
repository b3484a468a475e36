import type { Getter } from 'jotai'
import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import { FeatureDoor } from '../platform/feature_door.ts'

export interface CategoryPageProps {
  /** Then nothing leads back: the other categories are there. */
  readonly isBeside?: boolean
}

/** One entry of the settings: a pane with rows, or something that opens elsewhere. */
export interface SettingsCategory {
  readonly title: () => string
  readonly icon: LucideIcon
  /** Runs in place of showing a pane. */
  readonly open?: () => void
  /** The page that `open` shows, for where there is room for it beside the categories. */
  readonly Page?: ComponentType<CategoryPageProps>
  readonly badgeCount?: (get: Getter) => number
  /** What is found in it, besides its rows. */
  readonly searchWords?: () => readonly string[]
}

/** The place of a category here also names its element, whatever else is shown. */
export const categoryOrder = [
  'storage',
  'general',
  'appearance',
  'tabsPerformance',
  'defaultBrowser',
  'privacy',
  'aiExtensions',
  'advanced',
  'feedback',
  'contact',
  'share',
  'about',
  'thirdPartySharing',
  'personalInfo',
] as const
export type SettingsCategoryId = (typeof categoryOrder)[number]

/** A feature adds its own from its folder. One that is to show a pane without rows is not shown. */
export const settingsCategories = new FeatureDoor<SettingsCategoryId, SettingsCategory>(categoryOrder)

/** What stands in a pane: whatever fits into a card of rows, most often one `SettingsFieldRow`. */
export interface SettingsRow {
  readonly Row: ComponentType
  /** Brings its own frame, in place of a card. */
  readonly standsAlone?: boolean
  /** The search finds its category by them: at least by the title of each setting. */
  readonly searchWords: () => readonly string[]
  /** What holds now, for the overview. Of the rows that have something to say, the last one of a pane says it. */
  readonly status?: (get: Getter) => string | undefined
  /** Gives up the person's choice, when all settings are restored. False when that has failed. */
  readonly reset?: () => unknown
}

/** Tells where something stands that people look for here. */
interface SettingsHint {
  readonly searchWords: () => string
  readonly text: () => string
}
export const settingsHints = new FeatureDoor<
  'zoom' | 'print' | 'permissions' | 'startPage' | 'bookmarkImport' | 'downloads',
  SettingsHint
>(['zoom', 'print', 'permissions', 'startPage', 'bookmarkImport', 'downloads'])

/** The cards of each pane, from the top, and the rows of each card. */
export const paneCards = {
  general: [['language', 'searchEngine', 'userAgent', 'hapticsEnabled', 'hapticsIntensity']],
  appearance: [
    ['themeMode', 'glassStyle', 'glassQuality'],
    ['glassTransparency'],
    ['disableDesktopLayout', 'hideHomeEdit'],
  ],
  tabsPerformance: [['reduceMotion']],
  privacy: [['pagePrivacy'], ['clearBrowsingData']],
  aiExtensions: [['disableAi', 'agentSettings', 'webExtensions', 'pluginManager']],
  advanced: [
    ['pageBehaviour', 'resetSettings'],
    ['performancePanel', 'lifecycleConsole'],
  ],
} as const
export type BrowserSettingsPane = keyof typeof paneCards
type SettingsRowId = (typeof paneCards)[BrowserSettingsPane][number][number]

export const settingsRows = new FeatureDoor<SettingsRowId, SettingsRow>(Object.values(paneCards).flat(2))

type PlacedRow = SettingsRow & { readonly id: SettingsRowId }

export function rowsOfPane(pane: BrowserSettingsPane): readonly PlacedRow[] {
  return cardsOfPane(pane).flat()
}

/** Without those that nobody has filled. */
export function cardsOfPane(pane: BrowserSettingsPane): readonly (readonly PlacedRow[])[] {
  const cards: readonly (readonly SettingsRowId[])[] = paneCards[pane]
  const placed = (id: SettingsRowId) => {
    const row = settingsRows.get(id)
    return row ? [{ ...row, id }] : []
  }
  return cards.map((ids) => ids.flatMap(placed)).filter((rows) => rows.length > 0)
}

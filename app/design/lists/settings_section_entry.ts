import type { LucideIcon } from 'lucide-react'

/** A row of the settings home that leads to one of its sections. */
export interface SettingsSectionEntry {
  /** The heading that the row stands under. */
  readonly group: string
  readonly id:
    | 'storage'
    | 'general'
    | 'appearance'
    | 'tabsPerformance'
    | 'defaultBrowser'
    | 'privacy'
    | 'aiExtensions'
    | 'advanced'
    | 'feedback'
    | 'contact'
    | 'share'
    | 'about'
    | 'thirdPartySharing'
    | 'personalInfo'
  readonly title: string
  readonly icon: LucideIcon
  readonly onTap?: (() => void) | undefined
  readonly badgeCount?: number
}

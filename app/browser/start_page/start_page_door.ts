import { type Atom, atom } from 'jotai'
import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'
import { type StartPageSection, startPageSections } from '../../settings/preferences/start_page_preference.ts'

interface StartPageSectionEntry {
  readonly title: () => string
  readonly icon: LucideIcon
  /** May be there many times: every start page has its own. */
  readonly Section: ComponentType<{ readonly tabId: string }>
  /** False while there is no use for it. */
  readonly isOfferedProvider?: Atom<boolean>
}

/** What the start page shows. The person decides about the order; a feature adds its section from its own folder. */
export const startPageSectionEntries = new FeatureDoor<StartPageSection, StartPageSectionEntry>(
  startPageSections,
)

/** Those that can be shown now, and chosen from. */
export const offeredSectionsProvider = atom((get) => {
  const entries = startPageSectionEntries.entries()
  return new Map(entries.filter(([, entry]) => !entry.isOfferedProvider || get(entry.isOfferedProvider)))
})

/** The buttons above all sections. The first stands by itself at the left. */
export const startPageHeaderButtons = new FeatureDoor<
  'quickQuestion' | 'account' | 'settings',
  /** Every start page has its own, and those on the cards of tabs are never pressed. */
  ComponentType<{ readonly isInFront: boolean }>
>(['quickQuestion', 'account', 'settings'])

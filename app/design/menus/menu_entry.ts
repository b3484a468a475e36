import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

/** A row of a menu. */
export interface MenuAction {
  /** Also the row's element key. */
  readonly id: string
  readonly title: string
  /** The beginning of the title. It has a line of its own where the whole title is too long for one. */
  readonly titleLead?: string | undefined
  readonly subtitle?: string | undefined
  readonly icon?: LucideIcon | undefined
  /** In place of the icon. */
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
  /** An error that it throws, now or later, is logged; the menu goes on. */
  readonly onSelected?: (() => unknown) | undefined
  /** On right click, a long press or the keyboard's menu key. */
  readonly onSecondarySelected?: (() => unknown) | undefined
  /** Entries to choose from in a submenu; the row itself then does nothing else. */
  readonly children?: readonly MenuEntry[]
  readonly enabled?: boolean
  /** Only says something: never enabled, and as easy to read as the rest. */
  readonly isNote?: boolean
  /** Deletes or ends something: it is red. */
  readonly destructive?: boolean
  /** The choice that holds now. */
  readonly selected?: boolean
  /** For a row that is a switch, as a screen reader hears it. */
  readonly isOn?: boolean
  /** Shown as a button below the rows. Only the first one of a menu is. */
  readonly pinnedToFooter?: boolean
  /** Not chosen by a finger that slides over the menu and lifts. */
  readonly tapOnly?: boolean
  readonly closesMenu?: boolean
  readonly rowHeight?: number
  readonly titleMaxLines?: number
  readonly subtitleMaxLines?: number
  readonly kind?: 'action'
}

interface MenuDivider {
  readonly id: string
  readonly kind: 'divider'
  readonly rowHeight?: number
}

export type MenuEntry = MenuAction | MenuDivider

/** Entries that belong together; a line divides them from the next section. */
export interface MenuSection {
  readonly id: string
  readonly entries: readonly MenuEntry[]
}

/** A button below the rows. */
export interface GlassMenuFooterAction {
  readonly id: string
  readonly title: string
  readonly icon: LucideIcon
  readonly action: () => unknown
}

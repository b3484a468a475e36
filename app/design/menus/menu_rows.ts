import type { GlassMenuFooterAction, MenuAction, MenuEntry, MenuSection } from './menu_entry.ts'

/** What a menu offers: sections, or a plain list where there are none. */
export interface GlassMenuContent {
  readonly sections?: readonly MenuSection[] | undefined
  readonly entries?: readonly MenuEntry[] | undefined
  readonly footerActions?: readonly GlassMenuFooterAction[] | undefined
  /** In pixels. Without it the menu is as wide as its texts need, within bounds. */
  readonly menuWidth?: number | undefined
}

interface GlassMenuRows {
  readonly rows: readonly MenuEntry[]
  readonly footerEntry: MenuAction | undefined
}

const sectionDividerHeight = 12

export function buildGlassMenuRows({ sections, entries = [] }: GlassMenuContent): GlassMenuRows {
  const all = sections?.length ? sections : [{ id: 'default', entries }]
  const rows = all
    .map((section) => ({ ...section, entries: section.entries.filter((entry) => !isPinned(entry)) }))
    .filter((section) => section.entries.length > 0)
    .flatMap(({ id, entries }, index): readonly MenuEntry[] => {
      const divider = { id: `${id}-divider`, kind: 'divider', rowHeight: sectionDividerHeight } as const
      return index === 0 ? entries : [divider, ...entries]
    })
  return { rows, footerEntry: all.flatMap((section) => section.entries).find(isPinned) }
}

function isPinned(entry: MenuEntry): entry is MenuAction {
  return entry.kind !== 'divider' && entry.pinnedToFooter === true
}

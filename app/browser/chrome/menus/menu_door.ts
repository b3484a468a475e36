import type { Getter } from 'jotai'
import type { MenuAction, MenuEntry, MenuSection } from '../../../design/menus/menu_entry.ts'
import { appLocaleProvider } from '../../../l10n/l10n.ts'
import type { FeatureDoor } from '../../../platform/feature_door.ts'

/** An entry as it is now: what it reads with `get` keeps it up to date. None while there is nothing to do for it. */
export type MenuContribution = (get: Getter) => Omit<MenuAction, 'id'> | undefined

/** The entries under these ids, in this order, without those that nobody has added. */
export function entriesOf<Id extends string>(
  get: Getter,
  door: FeatureDoor<Id, MenuContribution>,
  ids: readonly Id[],
): MenuAction[] {
  get(appLocaleProvider)
  return ids.flatMap((id) => {
    const entry = door.get(id)?.(get)
    return entry ? [{ ...entry, id }] : []
  })
}

export function sectionsOf<Id extends string>(
  get: Getter,
  door: FeatureDoor<Id, MenuContribution>,
  layout: Readonly<Record<string, readonly Id[]>>,
): MenuSection[] {
  return Object.entries(layout).map(([id, ids]) => ({ id, entries: entriesOf(get, door, ids) }))
}

/** Groups that belong together, with a line between each two that have something in them. */
export function withDividers(
  groups: readonly { readonly id: string; readonly entries: readonly MenuEntry[] }[],
) {
  const filled = groups.filter(({ entries }) => entries.length > 0)
  return filled.flatMap(({ id, entries }, index): readonly MenuEntry[] =>
    index === 0 ? entries : [{ id: `${id}-divider`, kind: 'divider' }, ...entries],
  )
}

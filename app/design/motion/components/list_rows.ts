/** One row of an animated list: of an item that is in it, or of one that has just left. */
export interface ListRow<Item> {
  /** Stays the same wherever the item moves. An item that left and came back is another row. */
  readonly id: number
  readonly key: string
  readonly item: Item
  readonly isLeaving: boolean
  /** Only on a row that has just come. */
  readonly entersAfterMs?: number | undefined
}

type KeyOf<Item> = (item: Item) => string

const staggerMs = 35
const maxStaggers = 7
/** When nothing of the old list stays, its rows are on their way out first. */
const replacementDelayMs = 120
let lastId = 0

export function firstRows<Item>(items: readonly Item[], keyOf: KeyOf<Item>): ListRow<Item>[] {
  return items.map((item) => ({ id: ++lastId, key: keyOf(item), item, isLeaving: false }))
}

/** The rows for the new items. What has left stays where it was, behind the same neighbour. */
export function updateRows<Item>(
  rows: readonly ListRow<Item>[],
  items: readonly Item[],
  keyOf: KeyOf<Item>,
): ListRow<Item>[] {
  const keys = new Set(items.map(keyOf))
  const known = new Map(rows.filter((row) => !row.isLeaving).map((row) => [row.key, row]))
  const isReplaced = known.size > 0 && known.keys().every((key) => !keys.has(key))
  let insertions = 0
  const present = items.map((item): ListRow<Item> => {
    const key = keyOf(item)
    const row = known.get(key)
    if (row) return { ...row, item, entersAfterMs: undefined }
    const turn = Math.min(insertions++, maxStaggers)
    const entersAfterMs = turn * staggerMs + (isReplaced ? replacementDelayMs : 0)
    return { id: ++lastId, key, item, isLeaving: false, entersAfterMs }
  })

  const leavingAtStart: ListRow<Item>[] = []
  const leavingBehind = new Map<number, ListRow<Item>[]>()
  let leaving = leavingAtStart
  for (const row of rows) {
    if (row.isLeaving || !keys.has(row.key)) {
      leaving.push({ ...row, isLeaving: true })
    } else {
      leaving = []
      leavingBehind.set(row.id, leaving)
    }
  }
  return [...leavingAtStart, ...present.flatMap((row) => [row, ...(leavingBehind.get(row.id) ?? [])])]
}

interface CardRows {
  readonly from: number
  readonly count: number
  readonly columns: number
}

/** The card to which a key leads; none when it leads nowhere. */
export function keyTarget(key: string, { from, count, columns }: CardRows): number | undefined {
  const targets: Readonly<Record<string, number>> = {
    ArrowLeft: from - 1,
    ArrowRight: from + 1,
    ArrowUp: from - columns,
    // From the row before the last one it goes on to the last card, though that stands farther to the left.
    ArrowDown: isInLastRow({ from, count, columns }) ? count : Math.min(from + columns, count - 1),
    Home: 0,
    End: count - 1,
  }
  const target = targets[key]
  return target !== undefined && target >= 0 && target < count && target !== from ? target : undefined
}

function isInLastRow({ from, count, columns }: CardRows): boolean {
  return Math.floor(from / columns) === Math.floor((count - 1) / columns)
}

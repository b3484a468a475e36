import { useState } from 'react'
import { builtAhead, UnbuiltRows } from './UnbuiltRows.tsx'

interface RowsToComeProps {
  readonly builtCount: number
  readonly count: number
  readonly onNear: (neededCount: number) => void
}

/** Whoever scrolls to the end of thousands is still answered on the way. */
const mostAtOnce = 300

/** Stands at the end of a long list for the rows that aren't built yet. */
export function RowsToCome({ builtCount, count, onNear }: RowsToComeProps) {
  const [rowHeight, setRowHeight] = useState(56)
  const build = (room: HTMLElement) => {
    const { top } = room.getBoundingClientRect()
    const listTop = room.parentElement?.getBoundingClientRect().top ?? top
    const height = Math.max((top - listTop) / builtCount, 1)
    setRowHeight(height)
    const missing = Math.ceil((innerHeight + builtAhead - top) / height)
    onNear(builtCount + Math.min(missing, mostAtOnce))
  }
  const height = (count - builtCount) * rowHeight
  return <UnbuiltRows height={height} built={`${builtCount}`} waitMs={0} onNear={build} />
}

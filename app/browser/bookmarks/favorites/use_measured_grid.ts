import { type RefObject, useLayoutEffect, useState } from 'react'
import { TileGrid } from './tile_grid.ts'

let latest: { readonly grid: TileGrid; readonly windowWidth: number } | undefined

/** The next one is as wide while the window is. */
const latestGrid = () => (latest?.windowWidth === innerWidth ? latest.grid : undefined)

export const latestColumns = () => latestGrid()?.columns ?? 1

/** How the tiles lie in the box, once that is known. */
export function useMeasuredGrid(
  box: RefObject<HTMLDivElement | null>,
  onColumns: (columns: number) => void,
): TileGrid | undefined {
  const [grid, setGrid] = useState(latestGrid)
  useLayoutEffect(() => {
    const element = box.current as HTMLDivElement
    const measure = () => {
      const width = element.offsetWidth
      if (width === 0) return
      const next = new TileGrid(width, Number.parseFloat(getComputedStyle(element).lineHeight))
      // A new width is no movement of the tiles.
      element.dataset.still = ''
      requestAnimationFrame(() => delete element.dataset.still)
      latest = { grid: next, windowWidth: innerWidth }
      setGrid((last) => (last?.width === width && last.tileHeight === next.tileHeight ? last : next))
      onColumns(next.columns)
    }
    // To measure at once holds up a new tab, and still more so its card in the hidden overview.
    if (!latestGrid()) measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [box, onColumns])
  return grid
}

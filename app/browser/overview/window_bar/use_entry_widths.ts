import { type RefObject, useLayoutEffect, useState } from 'react'

/** How wide the entries of the row are, as soon as they have been laid out. */
export function useEntryWidths(
  row: RefObject<HTMLElement | null>,
  entries: readonly unknown[],
): readonly number[] {
  const [widths, setWidths] = useState<readonly number[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries have other elements
  useLayoutEffect(() => {
    const cells = [...(row.current?.children ?? [])] as HTMLElement[]
    const measure = () => {
      const measured = cells.map((cell) => cell.offsetWidth)
      setWidths((known) => (known.join() === measured.join() ? known : measured))
    }
    measure()
    const resizing = new ResizeObserver(measure)
    for (const cell of cells) resizing.observe(cell)
    return () => resizing.disconnect()
  }, [row, entries.length])
  return widths.length === entries.length ? widths : []
}

import { useLayoutEffect, useRef, useState } from 'react'

/** Whether the element has that much room: a page may be narrower than its window. */
export function useWidthOf(atLeast: number) {
  const box = useRef<HTMLDivElement>(null)
  const [isWide, setIsWide] = useState(innerWidth >= atLeast)
  useLayoutEffect(() => {
    const element = box.current as HTMLDivElement
    const measure = () => element.clientWidth > 0 && setIsWide(element.clientWidth >= atLeast)
    measure()
    const resizing = new ResizeObserver(measure)
    resizing.observe(element)
    return () => resizing.disconnect()
  }, [atLeast])
  return [box, isWide] as const
}

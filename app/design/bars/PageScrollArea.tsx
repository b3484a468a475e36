import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { useObjectRef } from 'react-aria/useObjectRef'
import styles from './PageScrollArea.module.css'

interface PageScrollAreaProps extends ComponentProps<'div'> {
  /** What is listed. Something else begins at the top. */
  readonly listed?: string | undefined
}

/**
 * Content that scrolls below the top bar and the item bar of the page around it. A page has one by itself; a page with
 * several, such as those of a pager, says `scrollable={false}` and brings its own.
 */
export function PageScrollArea({ listed, className = '', ref, ...rest }: PageScrollAreaProps) {
  const area = useObjectRef(ref)
  const latest = useRef(listed)
  useLayoutEffect(() => {
    if (latest.current !== listed) area.current?.scrollTo({ top: 0, behavior: 'instant' })
    latest.current = listed
  }, [listed, area])
  return <div {...rest} ref={area} className={`${styles.area} ${className}`} />
}

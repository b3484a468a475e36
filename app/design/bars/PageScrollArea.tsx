import type { ComponentProps } from 'react'
import styles from './PageScrollArea.module.css'

/**
 * Content that scrolls below the top bar and the item bar of the page around it. A page has one by itself; a page with
 * several, such as those of a pager, says `scrollable={false}` and brings its own.
 */
export function PageScrollArea({ className = '', ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={`${styles.area} ${className}`} />
}

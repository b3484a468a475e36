import { type ReactNode, useLayoutEffect, useRef } from 'react'
import styles from './SmoothHeight.module.css'

/** Grows and shrinks with its content, from its top. */
export function SmoothHeight({ children }: { readonly children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => {
      if (frame.current) frame.current.style.height = `${content.current?.offsetHeight}px`
    })
    observer.observe(content.current as HTMLElement)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={frame} className={styles.frame}>
      <div ref={content} className={styles.content}>
        {children}
      </div>
    </div>
  )
}

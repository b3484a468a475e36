import type { CSSProperties } from 'react'
import styles from './MarkdownCodeBlock.module.css'

interface MarkdownCodeBlockProps {
  readonly code: string
  readonly textStyle?: CSSProperties
}

/** Code keeps its lines; long ones scroll sideways. */
export function MarkdownCodeBlock({ code, textStyle }: MarkdownCodeBlockProps) {
  return (
    <pre className={styles.block} style={textStyle}>
      <code>{code.trimEnd()}</code>
    </pre>
  )
}

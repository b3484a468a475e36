import type { DocumentBlock } from '../../../protocol/learning/service.ts'
import { Formula } from '../../design/markdown/Formula.tsx'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { MarkdownCodeBlock } from '../../design/pieces/MarkdownCodeBlock.tsx'
import styles from './SourceBlockView.module.css'

/** A piece of the full text of a source. */
export function SourceBlockView({ block }: { readonly block: DocumentBlock }) {
  switch (block.tag) {
    case 'heading':
      return <h3 className={styles.heading}>{block.text}</h3>
    case 'paragraph':
      return <MarkdownTextView text={block.text} fontSize={16} lineHeight={1.7} />
    case 'formula':
      return (
        <div className={styles.formula}>
          {block.notation === 'latex' ? (
            <Formula tex={block.source} raw={block.source} isDisplayed />
          ) : (
            block.source
          )}
        </div>
      )
    case 'code':
      return <MarkdownCodeBlock code={block.source} />
    case 'table':
      return (
        <div className={styles.table}>
          <table>
            <tbody>
              {block.rows.map((cells, row) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
                <tr key={row}>
                  {cells.map((cell, column) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
                    <td key={column}>{cell}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )
    case 'caption':
      return <p className={styles.caption}>{block.text}</p>
    case 'footnote':
      return (
        <p className={styles.footnote}>
          {block.label} · {block.text}
        </p>
      )
  }
}

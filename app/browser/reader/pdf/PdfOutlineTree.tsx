import { ChevronDown, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { PressableRow } from '../../../design/lists/PressableRow.tsx'
import { pair } from '../../../l10n/l10n.ts'
import styles from './PdfOutlineTree.module.css'
import { outlineRows, type PdfOutlineNode } from './pdf_outline.ts'

interface PdfOutlineTreeProps {
  readonly nodes: readonly PdfOutlineNode[]
  readonly page: number
  readonly onChosen: (page: number) => void
}

export function PdfOutlineTree({ nodes, page, onChosen }: PdfOutlineTreeProps) {
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set())
  const toggle = (path: string) =>
    setExpanded(expanded.has(path) ? expanded.difference(new Set([path])) : expanded.union(new Set([path])))
  return (
    <div className={styles.list} data-testid="vexlan-pdf-outline-list">
      {outlineRows(nodes, expanded).map(({ node, depth, path }) => {
        const hasChildren = node.children.length > 0
        const unfold = hasChildren ? () => toggle(path) : undefined
        const isOpen = expanded.has(path)
        return (
          <PressableRow
            key={path}
            className={styles.row ?? ''}
            style={{ paddingInlineStart: 4 + 16 * depth }}
            aria-current={node.page === page ? 'page' : undefined}
            data-testid={`vexlan-pdf-outline-node-${path}`}
            onTap={node.page >= 0 ? () => onChosen(node.page) : unfold}
          >
            <span className={styles.leading}>
              {unfold && (
                <CircleIconButton
                  icon={isOpen ? ChevronDown : ChevronRight}
                  size={40}
                  iconSize={18}
                  background="transparent"
                  tooltip={isOpen ? pair('收起', 'Collapse') : pair('展开', 'Expand')}
                  aria-expanded={isOpen}
                  data-testid={`vexlan-pdf-outline-expand-${path}`}
                  onPressed={unfold}
                />
              )}
            </span>
            <span className={styles.title}>{node.title}</span>
            {node.page >= 0 && <span className={styles.number}>{node.page + 1}</span>}
          </PressableRow>
        )
      })}
    </div>
  )
}

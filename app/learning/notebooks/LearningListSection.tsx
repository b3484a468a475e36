import { useAtomValue } from 'jotai'
import { BookOpen } from 'lucide-react'
import { useState } from 'react'
import type { LearningNotebook } from '../../../protocol/learning/notebooks.ts'
import { SectionCard, SectionTitle } from '../../browser/start_page/section_parts.tsx'
import { usePageState } from '../../browser/tabs/page_memory.ts'
import { SliverReveal } from '../../design/motion/components/SliverReveal.tsx'
import { StaggeredEntrance, type StaggerSpec } from '../../design/motion/components/StaggeredEntrance.tsx'
import { InsetDividerLine } from '../../design/pieces/dividers.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import {
  LearningListEmptyView,
  LearningListLoadFailureView,
  LearningListLoadingView,
  LearningListRefreshBanner,
} from '../kit/learning_list_status.tsx'
import { notebookListProvider } from '../learning_reads.ts'
import styles from './LearningListSection.module.css'
import { NotebookRow } from './NotebookRow.tsx'
import { openNotebook } from './open_notebook.tsx'

const collapsedRows = 3
const entrance: StaggerSpec = { itemDurationMs: 620, staggerMs: 45, offset: 10 }

/** The notebooks on the start page. */
export function LearningListSection({ tabId }: { readonly tabId: string }) {
  const texts = useTexts().browser.bookmarkHome
  const { value: notebooks, error } = useAtomValue(notebookListProvider)
  const [isExpanded, setExpanded] = usePageState(tabId, 'all notebooks', false)
  // Later start pages find them there already.
  const [enters] = useState(notebooks === undefined)
  const content = () => {
    if (!notebooks?.length && error !== undefined) return <LearningListLoadFailureView error={error} />
    if (!notebooks) return <LearningListLoadingView />
    if (notebooks.length === 0) return <LearningListEmptyView />
    return (
      <>
        {error !== undefined && <LearningListRefreshBanner error={error} />}
        <StaggeredEntrance spec={{ ...entrance, enabled: enters }}>
          <Rows notebooks={notebooks.slice(0, collapsedRows)} />
        </StaggeredEntrance>
        <SliverReveal isOpen={isExpanded}>
          <Rows notebooks={notebooks.slice(collapsedRows)} isBelow />
        </SliverReveal>
      </>
    )
  }
  return (
    <section aria-label={texts.learningList} data-testid="home-learning-list">
      <header className={styles.head}>
        <SectionTitle icon={BookOpen} title={texts.learningList} />
        {notebooks && notebooks.length > collapsedRows && (
          <button
            type="button"
            className={styles.toggle}
            aria-expanded={isExpanded}
            data-testid="home-learning-toggle"
            onClick={() => setExpanded(!isExpanded)}
          >
            {isExpanded ? texts.collapse : texts.showAll}
          </button>
        )}
      </header>
      <SectionCard>{content()}</SectionCard>
    </section>
  )
}

interface RowsProps {
  readonly notebooks: readonly LearningNotebook[]
  /** Other rows stand above them. */
  readonly isBelow?: boolean
}

function Rows({ notebooks, isBelow = false }: RowsProps) {
  return notebooks.map((notebook, index) => (
    <div key={notebook.id}>
      {(isBelow || index > 0) && (
        <div className={styles.divider}>
          <InsetDividerLine />
        </div>
      )}
      <NotebookRow
        notebook={notebook}
        onTap={() => void openNotebook(notebook.id)}
        data-testid={`home-learning-row-${notebook.id}`}
      />
    </div>
  ))
}

import { Hand, Sparkles } from 'lucide-react'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import styles from './TabGrid.module.css'

/** Says what a window without tabs is for, where that is not plain to see. */
export function EmptyWindow({ type }: Pick<WorkspaceWindow, 'type'>) {
  const texts = useTexts().browser.tabOverview
  if (type === 'private') {
    return (
      <div className={styles.empty} data-testid="browser-tab-private-empty-state">
        <Hand aria-hidden size={64} strokeWidth={1.4} />
        <h2>{texts.incognito}</h2>
        <p>
          <Phrase>{texts.privateEmptyDescription}</Phrase>
        </p>
      </div>
    )
  }
  if (type === 'normal') {
    return (
      <div className={styles.empty} data-testid="browser-workspace-surface-empty">
        <h2>{currentTranslations().browser.workspace.emptyTitle}</h2>
        <p>
          <Phrase>{currentTranslations().browser.workspace.emptyMessage}</Phrase>
        </p>
      </div>
    )
  }
  return (
    <div className={styles.empty} data-testid="browser-agent-workspace-empty-state">
      <Sparkles aria-hidden size={60} strokeWidth={1.4} />
      <h2>{texts.agentWorkspaceEmptyTitle}</h2>
      <p>
        <Phrase>{texts.agentWorkspaceEmptyDescription}</Phrase>
      </p>
    </div>
  )
}

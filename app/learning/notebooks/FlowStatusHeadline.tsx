import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import styles from './FlowStatusHeadline.module.css'
import type { NotebookFlowState } from './notebook_flow.ts'

/** Whoever has stopped it hasn't failed. */
export function titleOfFailure({ task }: Pick<NotebookFlowState, 'task'>): string {
  return task?.status === 'cancelled'
    ? pair('学习路径生成已停止', 'Learning path generation stopped')
    : currentTranslations().notebookDetail.flow.failedTitle
}

/** Where the notebook stands, in one line. */
export function FlowStatusHeadline({ state }: { readonly state: NotebookFlowState }) {
  const texts = useTexts().notebookDetail.flow
  const count = state.bookMaterials.length + state.materials.length
  const known: Partial<Record<NotebookFlowState['stage'], string>> = {
    uploading: texts.uploading,
    starting: texts.compilingTitle,
    compiling: texts.compilingTitle,
    failed: titleOfFailure(state),
    ready: texts.readyTitle,
  }
  return (
    <p role="status" className={styles.headline} data-testid="notebook-status">
      {known[state.stage] ?? texts.materialCount({ count })}
    </p>
  )
}

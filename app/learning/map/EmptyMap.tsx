import type { NotebookSummary } from '../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { addTextTo } from '../home/open_text_form.tsx'
import { PreparationProgress } from '../home/PreparationProgress.tsx'
import styles from './EmptyMap.module.css'

interface EmptyMapProps {
  readonly notebook: NotebookSummary
}

/** Why there is nothing to learn yet, and what to do about it. */
export function EmptyMap({ notebook }: EmptyMapProps) {
  const texts = useTexts().learningMap
  const { id, materialCount, preparation } = notebook
  if (preparation.tag === 'running')
    return (
      <p className={styles.soon}>
        <Phrase>{texts.notReady}</Phrase>
      </p>
    )
  return (
    <div className={styles.missing}>
      {materialCount === 0 ? (
        <NoMaterial notebook={notebook} />
      ) : (
        <PreparationProgress notebookId={id} isOverMap />
      )}
    </div>
  )
}

export function NoMaterial({ notebook: { id } }: EmptyMapProps) {
  const texts = useTexts().learningMap
  const dismiss = useDismissEnclosingSheet()
  return (
    <div className={styles.offer} data-testid="map-without-material">
      <h3>{texts.credits.none}</h3>
      <GlassActionButton
        width="100%"
        label={texts.addMaterial}
        background="var(--action)"
        onPressed={() => void dismiss().then(() => addTextTo(id))}
        data-testid="map-add-material"
      />
    </div>
  )
}

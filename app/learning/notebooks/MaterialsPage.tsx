import { BookOpen, FileText, Globe, Plus, SquareCheckBig, Trash2 } from 'lucide-react'
import type { LearningMaterial } from '../../../protocol/learning/materials.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { FlowIconButton, FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { LearningListRow } from '../kit/LearningListRow.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import type { NotebookStepsProps } from './LearnPage.tsx'
import styles from './MaterialsPage.module.css'
import { removeMaterial } from './notebook_actions.tsx'
import { isBusy, lacksPath } from './notebook_flow.ts'

export function MaterialsPage({ notebookId, state, onAddMaterials, onPreview }: NotebookStepsProps) {
  const texts = useTexts().notebookDetail.flow
  const { materials, bookMaterials, stage } = state
  const canAct = !isBusy(state)
  // The keyboard comes back to the one that was opened.
  const canOpen = canAct || stage === 'previewing'
  return (
    <section className={styles.page}>
      <header className={styles.head}>
        <h2>{texts.materialsTitle}</h2>
        <FlowIconButton
          icon={Plus}
          label={texts.addMaterials}
          onPressed={canAct ? onAddMaterials : undefined}
          data-testid="add-more-materials"
        />
      </header>
      {stage === 'uploading' && (
        <div role="status" className={styles.uploading}>
          <LearningProgressBar />
          {texts.uploading}
        </div>
      )}
      {materials.length + bookMaterials.length === 0 && stage !== 'uploading' && (
        <div className={styles.empty}>
          <FileText aria-hidden size={36} />
          {texts.noMaterials}
        </div>
      )}
      <ul className={styles.list}>
        {bookMaterials.map((name) => (
          <li key={name}>
            <LearningListRow
              padding="14px 0"
              leading={<BookOpen aria-hidden />}
              title={<span className={styles.name}>{name}</span>}
              subtitle={pair('随课本提供', 'Comes with the book')}
              data-testid="book-material"
            />
          </li>
        ))}
        {materials.map((material) => (
          <li key={material.name}>
            <MaterialCard
              material={material}
              onOpen={canOpen ? () => onPreview(material.name) : undefined}
              onRemove={
                canAct
                  ? () => void removeMaterial(notebookId, material.name, bookMaterials.length > 0)
                  : undefined
              }
            />
          </li>
        ))}
      </ul>
      {materials.length > 0 && lacksPath(state) && (
        <FlowPrimaryButton
          icon={SquareCheckBig}
          label={texts.previewAction}
          isNarrow
          onPressed={canAct ? () => onPreview() : undefined}
          data-testid="review-materials"
        />
      )}
    </section>
  )
}

interface MaterialCardProps {
  readonly material: LearningMaterial
  readonly onOpen: (() => void) | undefined
  readonly onRemove: (() => void) | undefined
}

function MaterialCard({ material: { name, sizeBytes, address }, onOpen, onRemove }: MaterialCardProps) {
  const texts = useTexts().notebookDetail.flow
  const Icon = address === undefined ? FileText : Globe
  return (
    <LearningListRow
      padding="14px 0"
      leading={<Icon aria-hidden />}
      title={<span className={styles.name}>{name}</span>}
      subtitle={texts.sizeBytes({ size: sizeBytes })}
      onTap={onOpen}
      action={<FlowIconButton icon={Trash2} label={texts.removeMaterialTitle} onPressed={onRemove} />}
      data-testid="material-card"
    />
  )
}

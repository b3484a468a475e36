import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { showGlassModal } from '../../design/overlays/overlay_stack.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { forgetHeroPictures } from '../kit/hero_pictures.ts'
import { showNotebookSheet } from '../kit/notebook_sheet.tsx'
import { AddMaterialsSheet } from './AddMaterialsSheet.tsx'
import { MaterialReviewSheet } from './MaterialReviewSheet.tsx'
import { notebookFlow } from './notebook_flow.ts'
import { RenameNotebookDialog } from './RenameNotebookDialog.tsx'

const texts = () => currentTranslations().notebookDetail

export async function renameNotebook(notebookId: string, currentName: string): Promise<void> {
  const name = await showGlassModal<string>(({ close }) => (
    <RenameNotebookDialog currentName={currentName} onDone={close} />
  ))
  if (name !== undefined && name !== currentName) await notebookFlow(notebookId).renameNotebook(name)
}

/** Answers whether it is gone. */
export async function deleteNotebook(notebookId: string, name: string): Promise<boolean> {
  const isMeant = await showGlassConfirmDialog(() => ({
    title: texts().deleteNotebook,
    message: texts().deleteNotebookConfirm({ title: name }),
    confirm: { label: texts().deleteNotebook, isDestructive: true, testId: 'confirm-delete-notebook' },
  }))
  if (!isMeant || !(await notebookFlow(notebookId).deleteNotebook())) return false
  await forgetHeroPictures(notebookId)
  return true
}

export function addMaterials(notebookId: string): Promise<void> {
  return showNotebookSheet(() => ({
    label: texts().flow.addMaterials,
    children: <AddMaterialsSheet notebookId={notebookId} />,
  }))
}

/** The path of a book is made of what comes with it. */
export async function removeMaterial(notebookId: string, name: string, isInBook: boolean): Promise<void> {
  const isMeant = await showGlassConfirmDialog(() => ({
    title: texts().flow.removeMaterialTitle,
    message: isInBook ? name : texts().flow.removeMaterialDescription({ name }),
    confirm: { label: pair('移除', 'Remove'), isDestructive: true, testId: 'confirm-remove-material' },
  }))
  if (isMeant) await notebookFlow(notebookId).deleteMaterial(name)
}

/** Shows what was read of the materials, from the given one on. A path is made only when the person agrees. */
export async function reviewMaterials(notebookId: string, from?: string): Promise<void> {
  const flow = notebookFlow(notebookId)
  void flow.startPreview()
  await showNotebookSheet(() => ({
    label: texts().flow.previewTitle,
    children: <MaterialReviewSheet notebookId={notebookId} from={from} />,
  }))
  flow.resetAfterReview()
}

/** The levels that are there go with it. */
export async function remakePath(notebookId: string): Promise<void> {
  const isMeant = await showGlassConfirmDialog(() => ({
    title: texts().flow.retryCompilation,
    message: texts().flow.recompileWarning,
    confirm: {
      label: pair('重新生成', 'Generate again'),
      isDestructive: true,
      testId: 'confirm-remake-path',
    },
  }))
  if (isMeant) await notebookFlow(notebookId).remakePath()
}

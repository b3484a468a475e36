import { CircleAlert, CircleCheck } from 'lucide-react'
import type { NotebookSummary } from '../../../protocol/learning/service.ts'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { learningRepository } from '../learning_repository.ts'
import { tell } from '../notebooks/notices.ts'

/** Puts the notebook on this computer's square, or takes it away again, once the person has agreed. */
export async function toggleSquareSharing({ id, sharedBook }: NotebookSummary): Promise<void> {
  const action = sharedBook ? 'withdraw' : 'share'
  const texts = () => currentTranslations().learningMap.sharing[action]
  const isAgreed = await showGlassConfirmDialog(() => {
    const { title, message, confirm } = texts()
    return { title, message, confirm: { label: confirm, testId: 'confirm-sharing' } }
  })
  if (!isAgreed) return
  const { outcome } = await (sharedBook
    ? learningRepository.unshareNotebook(id)
    : learningRepository.shareNotebook(id))
  if (outcome === 'success') tell(CircleCheck, texts().done)
  else tell(CircleAlert, currentTranslations().learningHome.failed)
}

import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'

export function confirmDeletion(): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const texts = currentTranslations().accountFlow
    return {
      title: texts.deletionConfirmTitle,
      message: texts.deletionWarning,
      cancel: { label: texts.cancel, testId: 'account-deletion-cancel' },
      confirm: { label: texts.deletionFinalConfirm, isDestructive: true, testId: 'account-deletion-confirm' },
    }
  })
}

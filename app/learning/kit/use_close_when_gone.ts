import { CircleAlert } from 'lucide-react'
import { useEffect } from 'react'
import { LearningError } from '../../../protocol/errors.ts'
import { declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'

/** Trying again would never find what a page is about once that was deleted or made anew. */
export function useCloseWhenGone(hasGone: boolean, notice?: string): void {
  const page = useGlassModal()
  useEffect(() => {
    if (!hasGone) return
    if (notice) showBrowserToast(CircleAlert, notice)
    page.close()
  }, [hasGone, notice, page])
}

export function isNotFound(error: unknown): boolean {
  const declared = declaredErrorOf(error)
  return LearningError.is(declared) && declared.tag === 'notFound'
}

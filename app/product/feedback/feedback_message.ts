import { CircleCheck, TriangleAlert } from 'lucide-react'
import { showBrowserToast } from '../../design/overlays/toasts.ts'

let removeLast = () => {}

/** It takes the place of the one before. */
export function showFeedbackMessage(message: string, { isError }: { readonly isError: boolean }): void {
  removeLast()
  removeLast = showBrowserToast(isError ? TriangleAlert : CircleCheck, message, {
    iconColour: isError ? 'var(--danger)' : 'var(--accent)',
  })
}

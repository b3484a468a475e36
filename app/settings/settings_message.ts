import { CircleCheck, TriangleAlert } from 'lucide-react'
import { showBrowserToast } from '../design/overlays/toasts.ts'
import { currentTranslations } from '../l10n/l10n.ts'

let removeLast = () => {}

/** A short message of the settings. It takes the place of the one before. */
export function showSettingsMessage(message: string, { isError = false } = {}): void {
  removeLast()
  removeLast = isError
    ? showBrowserToast(TriangleAlert, message, { iconColour: 'var(--danger)' })
    : showBrowserToast(CircleCheck, message)
}

export function showSaveFailure(): void {
  showSettingsMessage(currentTranslations().settings.saveFailed, { isError: true })
}

export function removeSettingsMessage(): void {
  removeLast()
}

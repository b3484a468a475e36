import { ExtensionPackageError } from '../../protocol/extensions.ts'
import { declaredErrorOf } from '../core_bridge/runtime/core_errors.ts'
import { describeErrorForUser } from '../l10n/error_messages.ts'
import { currentTranslations } from '../l10n/l10n.ts'
import { presentActionError } from '../shell/action_errors.ts'

/** Why a package was refused, or whatever else has gone wrong. */
export function extensionErrorText(error: unknown): string {
  const declared = declaredErrorOf(error)
  if (ExtensionPackageError.is(declared) && declared.tag !== 'common') return declared.reason
  return declared === error && error instanceof Error ? error.message : describeErrorForUser(error)
}

export function showExtensionError(error: unknown): Promise<void> {
  const texts = currentTranslations().browser.extensions
  const message = texts.operationFailed({ error: extensionErrorText(error) })
  return presentActionError(error, texts.title, message)
}

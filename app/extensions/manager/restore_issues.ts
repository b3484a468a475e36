import type { ExtensionRestoreIssue } from '../../../protocol/extensions.ts'
import type { Texts } from '../../l10n/l10n.ts'

/** Why an extension of the account isn't on this device. */
export function issueLabel(issue: ExtensionRestoreIssue, texts: Texts['browser']['extensions']): string {
  return {
    permissionRequired: texts.restorePermission,
    interrupted: texts.restoreInterrupted,
    downloadFailed: texts.restoreDownloadFailed,
    installFailed: texts.restoreInstallFailed,
  }[issue]
}

import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const webViewBridge: Texts['browser']['webViewBridge'] = {
  scriptsRegisteredNotConfirmed: ({ bridgeStatus }: { bridgeStatus: Argument }) =>
    `Webpage features have not started. Wait for loading to finish or refresh (${bridgeStatus}).`,
  currentPageNotConfirmed: ({ bridgeStatus }: { bridgeStatus: Argument }) =>
    `Webpage features are not ready. Wait for loading to finish, then try again or refresh (${bridgeStatus}).`,
  registerScriptsFailed: 'Could not enable webpage interactions. Refresh the page.',
  confirmScriptsFailed: 'Webpage interactions did not start. Refresh the page.',
  reloadAfterPluginConfigFailed: 'Could not refresh the webpage after saving settings. Refresh it manually.',
  hostCommandApiUnavailable: 'Cannot interact with this webpage. Refresh and try again.',
  emptyCommandResult: 'The webpage returned no action result. Try again.',
  invalidCommandResult: ({ payload }: { payload: Argument }) =>
    `Could not read the webpage action result: ${payload}`,
  unknownPluginCommandError: 'Webpage action failed. Try again.',
  emptyProbeResult: 'The webpage did not respond. Refresh and try again.',
  unexpectedProbePayload: ({ payload }: { payload: Argument }) =>
    `Could not read the webpage response: ${payload}`,
  verifyBridgeStateFailed: 'Webpage interactions are unavailable. Refresh and try again.',
}

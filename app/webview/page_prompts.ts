import { cutText, longest } from '../../protocol/page_lengths.ts'
import type { LeavingAnswer } from '../../protocol/page_reports.ts'
import type { PermissionResourceType, VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'
import { offerFile } from './page_files.ts'
import type { VexlanWebViewController } from './page_view.ts'
import type { WebViewEvents } from './web_view_events.ts'

export interface DialogEvent extends Event {
  readonly messageType: 'alert' | 'confirm' | 'prompt'
  readonly messageText: string
  readonly defaultPromptText: string
  /** The address of the frame that asks. */
  readonly url: string
  readonly dialog: { ok(text?: string): void; cancel(): void }
}

export interface PermissionEvent extends Event {
  readonly permission: string
  readonly url: string
  readonly userGesture?: boolean
  readonly lastUnlockedBySelf?: boolean
  readonly request: { allow(): void; deny(): void }
}

/** A dialog with this text is our own script's, which asks whether the page may be left. No page can guess it. */
export const leavingQuestion: string = crypto.randomUUID()

/** With the text to enter; without one the dialog is cancelled. */
export async function answerDialog(
  view: VexlanWebViewController,
  events: Partial<WebViewEvents>,
  event: DialogEvent,
): Promise<string | undefined> {
  if (event.messageText === leavingQuestion) {
    const answer = await events.onJsBeforeUnload?.(view, { url: view.getUrl() ?? '' })
    const text: LeavingAnswer = answer?.action === 'CONFIRM' ? 'leave' : 'stay'
    return text
  }
  return askPerson(view, events, event)
}

/** The text that the person entered, empty where there was none to enter; nothing when they cancelled. */
async function askPerson(
  view: VexlanWebViewController,
  events: Partial<WebViewEvents>,
  { messageType, messageText, defaultPromptText, url }: DialogEvent,
): Promise<string | undefined> {
  const message = cutText(messageText, longest.dialogText)
  const request = { isMainFrame: url === view.getUrl(), message, url }
  switch (messageType) {
    case 'alert':
      await events.onJsAlert?.(view, request)
      return ''
    case 'confirm': {
      const answer = await events.onJsConfirm?.(view, request)
      return answer?.action === 'CONFIRM' ? '' : undefined
    }
    case 'prompt': {
      const defaultValue = cutText(defaultPromptText ?? '', longest.dialogText)
      const answer = await events.onJsPrompt?.(view, { ...request, defaultValue })
      return answer?.action === 'CONFIRM' ? (answer.value ?? '') : undefined
    }
  }
}

/** Whatever nobody answers is refused. Gives the answer. */
export async function answerPermission(
  view: VexlanWebViewController,
  events: Partial<WebViewEvents>,
  event: PermissionEvent,
): Promise<boolean> {
  event.preventDefault()
  if (event.permission === 'download') {
    const offer = offerFile({ view, events, url: event.url, permission: event.request })
    view.closing.keepForFile(offer)
    return offer
  }
  // Files of the site's own, out of the person's sight like the rest of what it stores.
  const isOwnStorage = event.permission === 'filesystem'
  // The question for a camera or a microphone waits for the person. All else belongs to what they look at.
  const canWait = event.permission === 'media'
  const isAllowed = isOwnStorage || ((view.isShown || canWait) && (await decide(view, events, event)))
  if (isAllowed) event.request.allow()
  else event.request.deny()
  return isAllowed
}

async function decide(
  view: VexlanWebViewController,
  events: Partial<WebViewEvents>,
  { permission, url, userGesture, lastUnlockedBySelf }: PermissionEvent,
): Promise<boolean> {
  const settings: VexlanWebViewSettings = view.getSettings()
  const origin = URL.parse(url)?.origin ?? url
  const isGranted = async (resources: readonly PermissionResourceType[]) =>
    (await events.onPermissionRequest?.(view, { origin, resources }))?.action === 'GRANT'
  switch (permission) {
    case 'geolocation':
      if (settings.geolocationEnabled === false) return false
      return (await events.onGeolocationPermissionsShowPrompt?.(view, origin))?.allow ?? false
    // The engine does not say which of the two the page wants.
    case 'media':
      return isGranted(['CAMERA', 'MICROPHONE'])
    case 'clipboardReadWrite':
      return isGranted(['CLIPBOARD_READ'])
    case 'pointerLock':
      return userGesture === true || lastUnlockedBySelf === true
    case 'fullscreen':
      return settings.isElementFullscreenEnabled !== false
    default:
      return false
  }
}

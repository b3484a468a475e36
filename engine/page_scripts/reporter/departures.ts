import { isPageAddress } from '../../../protocol/page_address.ts'
import { isScriptless } from '../is_scriptless.ts'
import { report } from '../world.ts'
import { isPersonActing } from './gesture.ts'

/**
 * The page's own listeners run after this one, and only all of them together tell what it wants. The engine holds the
 * navigation until it is told.
 */
export function reportLeaving(event: BeforeUnloadEvent): void {
  if (isScriptless()) return
  report('leaving', null)
  void scheduler.postTask(
    () => {
      report('held', event.defaultPrevented || event.returnValue !== '')
    },
    { priority: 'user-blocking' },
  )
}

export function stopExternalLinks(event: NavigateEvent): void {
  const { url } = event.destination
  if (!event.isTrusted || !event.cancelable || isPageAddress(url)) return
  event.preventDefault()
  // The engine itself counts only clicks on links.
  report('externalLink', { url, userInitiated: event.userInitiated || isPersonActing() })
}

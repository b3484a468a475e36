import type { BrowserSiteSettings } from '../../../protocol/preferences.ts'
import type { PermissionDecision, PermissionResourceType } from '../../../protocol/web_view/web_view.ts'

/** What a site's settings say to a request. One answer holds for everything that it asks for. */
export function permissionDecision(
  settings: BrowserSiteSettings,
  resources: readonly PermissionResourceType[],
): PermissionDecision {
  const decisions = [
    ...(resources.includes('CAMERA') ? [settings.camera] : []),
    ...(resources.includes('MICROPHONE') ? [settings.microphone] : []),
  ]
  if (decisions.includes('block')) return 'DENY'
  return decisions.length > 0 && !decisions.includes('ask') ? 'GRANT' : 'PROMPT'
}

import { alarms } from './families/alarms.ts'
import { contextMenus } from './families/context_menus.ts'
import { cookies } from './families/cookies.ts'
import { filterRules } from './families/filter_rules.ts'
import { permissions } from './families/permissions.ts'
import { runtimeFamily } from './families/runtime.ts'
import { scripting } from './families/scripting.ts'
import { tabMessages } from './families/tab_messages.ts'
import type { HostFamily } from './family.ts'

/**
 * The families of `chrome` that live here, because they touch pages or last longer than the window. What the person sees
 * is answered by `app/extensions/api/families.ts`. An operation has to stand in `protocol/extension_api.ts` as well.
 */
export const hostFamilies: Readonly<Record<string, HostFamily>> = {
  alarms,
  cookies,
  declarativeNetRequest: filterRules,
  permissions,
  runtime: runtimeFamily,
  contextMenus,
  scripting,
  tabs: tabMessages,
}

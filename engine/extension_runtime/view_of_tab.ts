import type { ExtensionRuntime } from './extension_runtime.ts'
import type { Caller } from './family.ts'
import type { ViewContentScripts } from './view_content_scripts.ts'

/** The page behind a tab's number. Fails for one that the extension knows nothing of, and for a sleeping one. */
export async function viewOfTab(
  runtime: ExtensionRuntime,
  caller: Caller,
  tabId: number,
): Promise<ViewContentScripts> {
  const viewId = await runtime.askWindow(caller, 'host.viewOfTab', [tabId])
  const view = [...runtime.views].find(({ id }) => id === viewId)
  if (!view) throw new Error(`No tab with id: ${tabId}.`)
  return view
}

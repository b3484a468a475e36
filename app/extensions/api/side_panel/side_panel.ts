import type { ExtensionCaller } from '../../../../protocol/extension_runtime.ts'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { installedExtensionsProvider } from '../../installed/installed_extensions.ts'
import { showExtensionPage } from '../../pages/show_extension_page.ts'
import { changeAction, type SidePanel, sidePanelForProvider } from '../action/action_state.ts'
import type { WindowFamily } from '../family.ts'
import { tabOf } from '../tabs/named.ts'

interface Options {
  readonly tabId?: number
  readonly path?: string
  readonly enabled?: boolean
}

interface Behaviour {
  readonly openPanelOnActionClick?: boolean
}

function panelOf({ id }: ExtensionCaller, tabId: string | undefined): SidePanel {
  const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
  if (!extension) throw new Error('The extension is not installed')
  return store.get(sidePanelForProvider)(extension, tabId)
}

const idOf = (caller: ExtensionCaller, number: number | undefined) =>
  number === undefined ? undefined : tabOf(caller, number).id

/** Nothing stands beside pages here: what extensions have for that place is seen in a tab. */
export const sidePanel: WindowFamily = {
  setOptions: (caller, { tabId, path, enabled }: Options) =>
    changeAction(caller.id, idOf(caller, tabId), {
      ...(path !== undefined && { panel: path }),
      ...(enabled !== undefined && { hasPanel: enabled }),
    }),
  getOptions(caller, { tabId }: Options) {
    const { path, isEnabled } = panelOf(caller, idOf(caller, tabId))
    return { path, enabled: isEnabled }
  },
  setPanelBehavior: ({ id }, { openPanelOnActionClick: opensPanel }: Behaviour) =>
    changeAction(id, undefined, opensPanel === undefined ? {} : { opensPanel }),
  getPanelBehavior: (caller) => ({ openPanelOnActionClick: panelOf(caller, undefined).opensOnPress }),
  async open(caller, { tabId }: Options) {
    const { path, isEnabled } = panelOf(caller, idOf(caller, tabId) ?? store.get(activeTabIdProvider))
    if (path === '' || !isEnabled) throw new Error('No active side panel for this tab.')
    await showExtensionPage(caller.id, path)
  },
}

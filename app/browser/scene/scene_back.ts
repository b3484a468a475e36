import { store } from '../../platform/store.ts'
import { onSystemBack } from '../pages/fullscreen/system_back.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from './scene_state.ts'
import { stage } from './stage.ts'

onSystemBack('busyScreen', () => !store.get(isSceneAtRestProvider))

/** Back to the tab that was in front, whichever window is in view now. */
onSystemBack('overview', () => {
  const tabId = findTab(stage.leftTabId ?? '')?.id ?? store.get(activeTabIdProvider)
  if (store.get(workspaceDestinationProvider) !== 'overview' || tabId === undefined) return false
  void stage.openTab(tabId)
  return true
})

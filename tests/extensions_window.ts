import './tabs_window.ts'
import '../app/browser/pages/window_keys/closing_guard.ts'
import '../app/extensions/api/answer_extensions.ts'
import { followTabs } from '../app/extensions/api/tabs/tab_events.ts'
import { followWindows } from '../app/extensions/api/windows/window_events.ts'
import { fetchPackage, installPackage } from '../app/extensions/installed/install_package.ts'
import { refreshExtensions } from '../app/extensions/installed/installed_extensions.ts'
import { setEnabled, uninstall } from '../app/extensions/installed/manage_extensions.ts'
import { callHost } from '../app/platform/host_channels.ts'
import { extensionRuntime } from '../protocol/extension_runtime.ts'

const testExtensions = {
  async install(url: string, id: string): Promise<string | undefined> {
    const read = await fetchPackage({ url, id }, () => {})
    return read && (await installPackage(read, async () => true))?.name
  },
  issues: (id: string) => callHost(extensionRuntime.issues, id),
  setEnabled,
  uninstall,
}
export type TestExtensions = typeof testExtensions
Object.assign(globalThis, { testExtensions })

await refreshExtensions()
followTabs()
followWindows()
document.body.dataset.extensions = 'ready'

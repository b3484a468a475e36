import type { ExtensionCaller } from '../../../protocol/extension_runtime.ts'
import { store } from '../../platform/store.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { openOptionsPage } from '../pages/options_page.ts'
import type { WindowFamily } from './family.ts'

/** The part of it that Chromium can't do: it would show pages in windows of its own. */
export const runtime: WindowFamily = {
  async openOptionsPage({ id }: ExtensionCaller) {
    const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
    if (extension) await openOptionsPage(extension)
  },
}

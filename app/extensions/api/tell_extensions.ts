import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { tellHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'

/** What an extension may do, as `tabFor` asks for it. */
export type Listener = Pick<InstalledWebExtension, 'id' | 'permissions' | 'origins'> & {
  readonly isAllowedInPrivate: boolean
}

/**
 * Tells every extension that listens of an event of `chrome`. `valuesFor` answers what this one may know of it, or
 * nothing when it must not hear of it at all. Sleeping extensions wake only for what they listen to.
 */
export function tellExtensions(
  event: string,
  valuesFor: (listener: Listener) => readonly unknown[] | undefined,
): void {
  for (const extension of store.get(installedExtensionsProvider) ?? []) {
    if (!extension.enabled) continue
    const values = valuesFor({ ...extension, isAllowedInPrivate: extension.isAllowedInPrivateBrowsing })
    if (values) tellHost(extensionRuntime.tell, { event, values, ids: [extension.id] })
  }
}

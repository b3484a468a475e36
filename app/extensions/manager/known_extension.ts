import { useAtomValue } from 'jotai'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { extensionCatalogProvider, extensionLibraryProvider } from '../library/extension_library.ts'
import { type LibraryEntry, libraryEntry } from '../library/library_entries.ts'
import { type ExtensionStoreRef, parseExtensionStoreUrl } from '../stores/extension_stores.ts'

/** What this device and the account know of an extension. */
export interface KnownExtension {
  readonly id: string
  readonly name: string
  /** Both are empty where no device has it. */
  readonly version: string
  readonly description: string
  /** None for a package from a file. */
  readonly source: ExtensionStoreRef | undefined
  readonly access: readonly string[]
  /** As it is on this device. */
  readonly here: InstalledWebExtension | undefined
  /** As the account has it. */
  readonly entry: LibraryEntry | undefined
}

export function useKnownExtension(id: string): KnownExtension | undefined {
  const here = useAtomValue(installedExtensionsProvider)?.find((each) => each.id === id)
  const record = useAtomValue(extensionCatalogProvider).find((each) => each.id === id)
  const library = useAtomValue(extensionLibraryProvider)
  const entry = library && libraryEntry(library, id)
  if (!here && !entry) return undefined
  const { version = '', description = '' } = here ?? entry?.about ?? {}
  return {
    id,
    name: here?.name ?? entry?.record.name ?? '',
    version,
    description,
    source: parseExtensionStoreUrl(record?.sourceUrl),
    access: here
      ? [...here.permissions, ...here.origins, ...here.surface.missingParts]
      : (record?.grantedPermissions ?? []),
    here,
    entry,
  }
}

import {
  type ExtensionCatalogRecord,
  extensionEngine,
  type InstalledWebExtension,
  listExtensionCatalog,
  saveExtensionRecord,
} from '../../../protocol/extensions.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'

export function readCatalog(): Promise<readonly ExtensionCatalogRecord[]> {
  return callCore(listExtensionCatalog, { engine: extensionEngine })
}

export interface CatalogNews {
  /** Its page in a store. Without one, what is known stays. */
  readonly sourceUrl?: string
  readonly installed?: boolean
}

/** What the person wants, for this device and others. */
export async function recordInCatalog(
  { id, name, enabled, isAllowedInPrivateBrowsing, permissions, origins }: InstalledWebExtension,
  { sourceUrl, installed }: CatalogNews = {},
): Promise<void> {
  const known = (await readCatalog()).find((record) => record.id === id)
  await callCore(saveExtensionRecord, {
    engine: extensionEngine,
    record: {
      id,
      name,
      sourceUrl: sourceUrl ?? known?.sourceUrl,
      enabled,
      privateBrowsing: isAllowedInPrivateBrowsing,
      installed: installed ?? known?.installed ?? true,
      grantedPermissions: [...permissions, ...origins],
    },
    reconciled: false,
  })
}

import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { openFromExtension } from './open_from_extension.ts'

/** In a tab, wherever its maker wants it. */
export async function openOptionsPage({ id, surface }: InstalledWebExtension): Promise<void> {
  if (surface.optionsPage === undefined) throw new Error('Could not create an options page.')
  await openFromExtension(id, new URL(surface.optionsPage, `chrome-extension://${id}/`).href)
}

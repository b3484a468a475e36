import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { showExtensionPage } from './show_extension_page.ts'

export async function openOptionsPage({ id, surface }: InstalledWebExtension): Promise<void> {
  if (surface.optionsPage === undefined) throw new Error('Could not create an options page.')
  await showExtensionPage(id, surface.optionsPage)
}

import { extensionTabName } from '../../../protocol/extension_page.ts'

/** Of the tab that this page fills. A worker and a popup have none. */
export function ownTabNumber(): number | undefined {
  const { name = '' } = globalThis as { readonly name?: string }
  return name.startsWith(extensionTabName) ? Number(name.slice(extensionTabName.length)) : undefined
}

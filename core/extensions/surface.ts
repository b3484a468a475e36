import { missingPartsOf } from '../../protocol/extension_parts.ts'
import type { ExtensionSurface } from '../../protocol/extensions.ts'

interface Manifest extends Readonly<Record<string, unknown>> {
  readonly action?: { readonly default_title?: unknown; readonly default_popup?: unknown }
  readonly options_page?: unknown
  readonly options_ui?: { readonly page?: unknown }
  readonly side_panel?: { readonly default_path?: unknown }
  readonly commands?: Readonly<
    Record<
      string,
      { readonly description?: unknown; readonly suggested_key?: string | Readonly<Record<string, string>> }
    >
  >
}

const systems: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'windows', linux: 'linux' }

/** `localized` puts the package's texts in place of their names. */
export function surfaceOf(manifest: Manifest, localized: (text: string) => string): ExtensionSurface {
  const { action, options_ui, options_page, side_panel, commands = {} } = manifest
  const text = (value: unknown) => (typeof value === 'string' ? localized(value) : '')
  const optionsPage = options_ui?.page ?? options_page
  const sidePanel = side_panel?.default_path
  return {
    ...(action && { action: { title: text(action.default_title), popup: text(action.default_popup) } }),
    ...(typeof optionsPage === 'string' && { optionsPage }),
    ...(typeof sidePanel === 'string' && { sidePanel }),
    missingParts: missingPartsOf(manifest),
    commands: Object.entries(commands).map(([name, { description, suggested_key: keys = '' }]) => ({
      name,
      description: text(description),
      shortcut:
        typeof keys === 'string' ? keys : (keys[systems[process.platform] ?? ''] ?? keys.default ?? ''),
    })),
  }
}

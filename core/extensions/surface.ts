import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ExtensionSurface } from '../../protocol/extensions.ts'

interface Manifest {
  readonly default_locale?: string
  readonly action?: { readonly default_title?: unknown; readonly default_popup?: unknown }
  readonly options_page?: unknown
  readonly options_ui?: { readonly page?: unknown }
  readonly commands?: Readonly<
    Record<
      string,
      { readonly description?: unknown; readonly suggested_key?: string | Readonly<Record<string, string>> }
    >
  >
}

const systems: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'windows', linux: 'linux' }

/** `folder` holds its unpacked files, which have the texts. */
export function surfaceOf(manifest: Manifest, folder: string): ExtensionSurface {
  const { action, options_ui, options_page, commands = {} } = manifest
  const text = (value: unknown) => (typeof value === 'string' ? localized(value, manifest, folder) : '')
  const optionsPage = options_ui?.page ?? options_page
  return {
    ...(action && { action: { title: text(action.default_title), popup: text(action.default_popup) } }),
    ...(typeof optionsPage === 'string' && { optionsPage }),
    commands: Object.entries(commands).map(([name, { description, suggested_key: keys = '' }]) => ({
      name,
      description: text(description),
      shortcut:
        typeof keys === 'string' ? keys : (keys[systems[process.platform] ?? ''] ?? keys.default ?? ''),
    })),
  }
}

function localized(text: string, { default_locale: locale }: Manifest, folder: string): string {
  if (!text.includes('__MSG_') || locale === undefined) return text
  try {
    const file = readFileSync(join(folder, '_locales', locale, 'messages.json'), 'utf8').replace(
      /^\uFEFF/,
      '',
    )
    const messages = JSON.parse(file) as Readonly<Record<string, { readonly message?: string }>>
    const named = new Map(
      Object.entries(messages).map(([name, { message }]) => [name.toLowerCase(), message]),
    )
    return text.replace(/__MSG_([\w@]+)__/g, (whole, name: string) => named.get(name.toLowerCase()) ?? whole)
  } catch {
    return text
  }
}

import { PatternError, readMatchPattern } from '../../protocol/match_patterns.ts'
import type { PackageArchive } from './package_archive.ts'
import { UnusablePackageError } from './unusable_package.ts'

/** What we read of it. */
export interface Manifest {
  readonly manifest_version: number
  readonly name: string
  readonly version: string
  readonly description?: string
  readonly default_locale?: string
  readonly permissions?: readonly unknown[]
  readonly host_permissions?: readonly unknown[]
  readonly icons?: Readonly<Record<string, unknown>>
  readonly content_scripts?: readonly { readonly matches?: readonly unknown[] }[]
}

export interface ReadManifest {
  readonly manifest: Manifest
  readonly name: string
  readonly version: string
  readonly description: string
  readonly icon: Buffer
  readonly permissions: readonly string[]
  readonly origins: readonly string[]
}

/** Names in the language of the window are for later: it has two, packages have many. */
export async function readManifest(archive: PackageArchive): Promise<ReadManifest> {
  const manifest = (await readJson(archive, 'manifest.json')) as Manifest | undefined
  if (!manifest || typeof manifest !== 'object') return refuse('it has no manifest')
  const { manifest_version: form, name, version, description = '' } = manifest
  if (form !== 3) refuse(`it is made for older browsers (manifest version ${form})`)
  if (typeof name !== 'string' || typeof version !== 'string' || !/^\d+(\.\d+){0,3}$/.test(version))
    refuse('its manifest has no name or no version')
  const texts = await readTexts(archive, manifest)
  const origins = [
    ...textsIn(manifest.host_permissions),
    ...(manifest.content_scripts ?? []).flatMap(({ matches }) => textsIn(matches)),
  ]
  return {
    manifest,
    name: shown(texts(name), 75) || '?',
    version,
    description: shown(texts(String(description)), 300),
    icon: await readIcon(archive, manifest),
    permissions: [...new Set(textsIn(manifest.permissions))],
    origins: [...new Set(origins)].filter(isPattern),
  }
}

/** A stranger's words stand in our questions: they may neither turn what is around them nor push it out of sight. */
function shown(text: string, length: number): string {
  const plain = text.replace(/[\p{Cc}\p{Bidi_Control}\u2028\u2029\ufeff]+/gu, ' ').trim()
  return plain.length > length ? `${[...plain].slice(0, length).join('').trimEnd()}…` : plain
}

function isPattern(pattern: string): boolean {
  try {
    readMatchPattern(pattern)
    return true
  } catch (error) {
    if (error instanceof PatternError) return false
    throw error
  }
}

function textsIn(list: unknown): readonly string[] {
  return Array.isArray(list) ? list.filter((each) => typeof each === 'string') : []
}

async function readJson(archive: PackageArchive, name: string): Promise<unknown> {
  const content = await archive.read(name)
  if (!content) return undefined
  try {
    return JSON.parse(content.toString().replace(/^\uFEFF/, ''))
  } catch {
    return refuse(`${name} can't be read`)
  }
}

type Messages = Readonly<Record<string, { readonly message?: unknown }>>

/** Replaces `__MSG_name__`. */
async function readTexts(archive: PackageArchive, manifest: Manifest): Promise<(text: string) => string> {
  const locale = manifest.default_locale
  if (typeof locale !== 'string') return (text) => text
  const messages = (await readJson(archive, `_locales/${locale}/messages.json`)) as Messages | undefined
  const known = new Map(
    Object.entries(messages ?? {}).map(([name, { message }]) => [name.toLowerCase(), String(message ?? '')]),
  )
  return (text) =>
    text.replace(/__MSG_([\w@]+)__/g, (whole, name: string) => known.get(name.toLowerCase()) ?? whole)
}

/** The smallest that is sharp at 56 pixels on most screens, or the largest there is. */
async function readIcon(archive: PackageArchive, { icons = {} }: Manifest): Promise<Buffer> {
  const sizes = Object.keys(icons).sort((a, b) => Number(a) - Number(b))
  const size = sizes.find((each) => Number(each) >= 96) ?? sizes.at(-1)
  const path = size === undefined ? undefined : icons[size]
  return (typeof path === 'string' && (await archive.read(path))) || Buffer.alloc(0)
}

function refuse(reason: string): never {
  throw new UnusablePackageError(reason)
}

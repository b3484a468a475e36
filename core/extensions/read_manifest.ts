import { parseExtensionJson } from '../../protocol/extension_json.ts'
import type { PackageFault } from '../../protocol/extensions.ts'
import { PatternError, readMatchPattern, wholeSite } from '../../protocol/match_patterns.ts'
import type { PackageArchive } from './package_archive.ts'
import { shownDescription, shownName, textFilesOf, textsFrom } from './package_texts.ts'
import { pathOfIcon } from './path_of_icon.ts'
import { UnusablePackageError } from './unusable_package.ts'

/** What we read of it. */
export interface Manifest extends Readonly<Record<string, unknown>> {
  readonly manifest_version: number
  readonly name: string
  readonly version: string
  readonly description?: string
  readonly default_locale?: string
  readonly permissions?: readonly unknown[]
  readonly host_permissions?: readonly unknown[]
  readonly icons?: unknown
  readonly action?: { readonly default_icon?: unknown }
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

/** With its name in that language, where it has one. */
export async function readManifest(archive: PackageArchive, language: string): Promise<ReadManifest> {
  const manifest = (await readJson(archive, 'manifest.json')) as Manifest | undefined
  if (!manifest || typeof manifest !== 'object') return refuse('it has no manifest', 'noPackage')
  const { manifest_version: form, name, version, description = '' } = manifest
  if (form !== 3) refuse(`it is made for older browsers (manifest version ${form})`, 'forOlderBrowsers')
  if (typeof name !== 'string' || typeof version !== 'string' || !/^\d+(\.\d+){0,3}$/.test(version))
    refuse('its manifest has no name or no version')
  const textFiles = textFilesOf(manifest, language).map((file) => readJson(archive, file))
  const texts = textsFrom(await Promise.all(textFiles))
  const origins = [
    ...textsIn(manifest.host_permissions).map(wholeSite),
    ...(manifest.content_scripts ?? []).flatMap(({ matches }) => textsIn(matches)),
  ]
  return {
    manifest,
    name: shownName(texts(name)),
    version,
    description: shownDescription(texts(String(description))),
    icon: await readIcon(archive, manifest),
    permissions: [...new Set(textsIn(manifest.permissions))],
    origins: [...new Set(origins)].filter(isPattern),
  }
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
    return parseExtensionJson(content.toString())
  } catch {
    return refuse(`${name} can't be read`)
  }
}

async function readIcon(archive: PackageArchive, { icons }: Manifest): Promise<Buffer> {
  // Sharp at 56 on most screens.
  const path = pathOfIcon(icons, 96)
  return (path !== undefined && (await archive.read(path))) || Buffer.alloc(0)
}

function refuse(reason: string, fault?: PackageFault): never {
  throw new UnusablePackageError(reason, fault)
}

import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { extensionStore, type OfferedExtension } from '../server/extension_store/extension_store.ts'
import { extensionIdOf, makeKeys } from '../server/extension_store/pack_extension.ts'
import type { TestEnd } from './test_end.ts'
import { startTestServer } from './test_site.ts'

const folder = fileURLToPath(new URL('extensions', import.meta.url))

/** One of the extensions in `tests/extensions/`, with keys of its own. */
export function testExtension(name: string): OfferedExtension & { readonly id: string } {
  const keys = makeKeys()
  const path = join(folder, name)
  const names = readdirSync(path, { recursive: true, encoding: 'utf8' })
  const files = names.filter((each) => statSync(join(path, each)).isFile())
  return {
    id: extensionIdOf(keys),
    name,
    keys,
    files: Object.fromEntries(
      files.map((each) => [each.replaceAll('\\', '/'), readFileSync(join(path, each))]),
    ),
  }
}

/** The newer version has the same files but for those given. */
export function withFiles<E extends OfferedExtension>(
  extension: E,
  files: Readonly<Record<string, string>>,
): E {
  return { ...extension, files: { ...extension.files, ...files } }
}

/** A store on this machine. What is put into the list later is offered from then on. */
export async function startTestStore(test: TestEnd, offered: readonly OfferedExtension[]) {
  const { origin } = await startTestServer(test, extensionStore(offered))
  return {
    origin,
    packageUrl: (id: string) =>
      `${origin}/service/update2/crx?response=redirect&x=${encodeURIComponent(`id=${id}&uc`)}`,
  }
}

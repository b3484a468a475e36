import assert from 'node:assert/strict'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import {
  installExtensionPackage,
  listInstalledExtensions,
  readExtensionPackage,
  restoreReplacedExtension,
  setExtensionEnabled,
  uninstallExtension,
} from '../../protocol/extensions.ts'
import { extensionIdOf, makeKeys, packExtension } from '../../server/extension_store/pack_extension.ts'
import { testCore } from '../runtime/test_core.ts'

const keys = makeKeys()
const id = extensionIdOf(keys)

const manifest = {
  manifest_version: 3,
  name: '__MSG_title__',
  version: '1.2',
  default_locale: 'en',
  permissions: ['storage'],
  host_permissions: ['https://a.test/*'],
  chrome_url_overrides: { newtab: 'new.html' },
  omnibox: { keyword: 'marks' },
  icons: { 128: 'store.png' },
  action: { default_icon: { 16: 'small.png', 48: '/button.png' } },
  content_scripts: [{ matches: ['https://b.test/*'], js: ['page.js'] }],
}
const files = {
  'manifest.json': `// Made by hand, see https://a.test/*\n${JSON.stringify(manifest)}`,
  '_locales/en/messages.json': '{"Title":{"message":"Ma\\u202erks"}}',
  '_locales/zh_CN/messages.json': '{"title":{"message":"记号"}}',
  '_metadata/verified_contents.json': '[]',
  'page.js': 'void 0',
  'store.png': 'large',
  'button.png': 'of the button',
}

test('an extension is checked, installed, replaced by a newer version, switched off and removed with its files', async () => {
  const { core, call, open, folder } = testCore()
  await open()
  const install = async (some: Readonly<Record<string, string>>) => {
    const file = join(folder, 'given.crx')
    writeFileSync(file, packExtension(some, keys))
    const { token, ...read } = await call(readExtensionPackage, { file, id, language: 'zh' })
    await call(installExtensionPackage, { token })
    return read
  }
  const running = () => core.extensions.enabledExtensions(undefined) as readonly RunningExtension[]
  const { icon, ...read } = await install(files)
  assert.deepEqual(read, {
    id,
    name: '记号',
    version: '1.2',
    description: '',
    permissions: ['storage'],
    origins: ['https://a.test/*', 'https://b.test/*'],
    missingParts: ['chrome_url_overrides.newtab', 'omnibox'],
    newAccess: undefined,
  })
  const [inEnglish] = await call(listInstalledExtensions, { language: 'en' })
  assert.equal(inEnglish?.name, 'Ma rks')
  assert.deepEqual(
    [inEnglish?.icon, inEnglish?.actionIcon].map((icon) => new TextDecoder().decode(icon)),
    ['large', 'of the button'],
  )
  const [first] = running()
  assert.ok(first)
  assert.deepEqual(readdirSync(first.folder).sort(), [
    '_locales',
    'button.png',
    'manifest.json',
    'page.js',
    'store.png',
  ])

  core.extensions.keepForExtension({ id, name: 'alarms', value: [1] })
  const newer = { ...manifest, version: '2', permissions: ['storage', 'tabs'] }
  const { newAccess } = await install({ ...files, 'manifest.json': JSON.stringify(newer) })
  assert.deepEqual(newAccess, ['tabs'])
  const [second] = running()
  assert.deepEqual([second?.version, second?.kept], ['2', { alarms: [1] }])
  await call(restoreReplacedExtension, { id })
  assert.deepEqual(running(), [{ ...first, kept: { alarms: [1] } }])

  await call(setExtensionEnabled, { id, enabled: false })
  assert.deepEqual(running(), [])
  await call(uninstallExtension, { id })
  assert.deepEqual(await call(listInstalledExtensions, { language: 'en' }), [])
  assert.equal(existsSync(join(folder, 'extensions', id)), false)
  core.close()
})

test('a plain archive has no maker: its next version replaces it, and it never takes the place of a signed one', async () => {
  const { core, call, open, folder } = testCore()
  await open()
  const key = keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
  const install = async (version: string, language: string) => {
    // As older Windows packs them.
    const packed = Object.entries({
      ...files,
      'manifest.json': JSON.stringify({ ...manifest, version, key }),
    }).map(([name, content]) => [`marks-${version}/${name}`.replaceAll('/', '\\'), content])
    const signed = packExtension({ ...Object.fromEntries(packed), '__MACOSX/._marks': '' }, keys)
    const file = join(folder, 'marks.zip')
    writeFileSync(file, signed.subarray(signed.indexOf('PK\x03\x04')))
    const { token } = await call(readExtensionPackage, { file, id: undefined, language })
    return (await call(installExtensionPackage, { token })).id
  }
  const first = await install('1', 'en')
  assert.notEqual(first, id)
  assert.equal(await install('2', 'zh'), first)
  const [running] = core.extensions.enabledExtensions(undefined) as readonly RunningExtension[]
  assert.equal(readFileSync(join(running?.folder ?? '', 'page.js'), 'utf8'), 'void 0')
  core.close()
})

test('a package that is not what it says it is leaves nothing behind', async (t) => {
  const { core, call, open, folder } = testCore()
  await open()
  const good = packExtension(files, keys)
  const changed = Buffer.from(good)
  changed[good.indexOf('void 0')] = 86
  const climbing = packExtension({ ...files, '../out.js': '1' }, keys)
  const cases: [name: string, content: Buffer, id: string, kind: string][] = [
    ['one byte changed', changed, id, 'untrusted'],
    ['another extension', good, extensionIdOf(makeKeys()), 'untrusted'],
    ['half of it', good.subarray(0, 60), id, 'untrusted'],
    ['a plain archive', good.subarray(good.indexOf('PK\x03\x04')), id, 'untrusted'],
    ['an older manifest', packExtension({ 'manifest.json': '{"manifest_version":2}' }, keys), id, 'unusable'],
    ['a file outside', climbing, id, 'unusable'],
  ]
  for (const [name, content, wanted, kind] of cases) {
    await t.test(name, async () => {
      const file = join(folder, 'given.crx')
      writeFileSync(file, content)
      const failure = await call(readExtensionPackage, { file, id: wanted, language: 'en' }).then(
        () => undefined,
        (error: { value: { tag: string } }) => error.value.tag,
      )
      assert.deepEqual([failure, readdirSync(join(folder, 'extensions/waiting'))], [kind, []])
      assert.deepEqual(readFileSync(file), content)
    })
  }
  core.close()
})

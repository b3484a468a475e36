import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type TestContext, test } from 'node:test'
import * as calls from '../../protocol/userscripts.ts'
import { type AnyOperation, type ArgumentsOf, Handle } from '../../protocol/wire/wire.ts'
import { testCore } from '../runtime/test_core.ts'

const userScripts = Handle.standing('BrowserUserScripts')

async function testScripts() {
  const core = testCore()
  await core.open()
  const call = <O extends AnyOperation>(operation: O, args: Omit<ArgumentsOf<O>, 'userScripts'>) =>
    core.call(operation, { userScripts, ...args } as never)
  return {
    call,
    install: (source: string, details: { pathLabel?: string; scriptId?: string } = {}) =>
      call(calls.installUserScript, { source, pathLabel: undefined, scriptId: undefined, ...details }),
    manifests: async () => JSON.parse((await call(calls.listUserScriptManifests, {})) as string),
    update: async () => JSON.parse((await call(calls.checkUserScriptUpdates, {})) as string),
    names: (url: string) => core.core.userScripts.runsFor({ url }).map(({ info }) => info.name),
    code: (url: string) => core.core.userScripts.runsFor({ url }).map(({ code }) => code),
    running: core.core.userScripts,
  }
}

async function serveFiles(t: TestContext, files: Record<string, string>) {
  const server = createServer(({ url = '' }, response) => {
    const file = files[url]
    response.writeHead(file === undefined ? 404 : 200).end(file)
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  t.after(() => server.close())
  return (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`
}

const script = (lines: string, code = 'run()') =>
  `// ==UserScript==\n// @name Test\n// @match *://a.test/*\n${lines}\n// ==/UserScript==\n${code}`

test('a script is one by namespace and name, and runs as it was installed last', async () => {
  const { call, install, manifests, names, code, running } = await testScripts()
  const id = await install(script('// @version 1', 'return 1'))
  assert.equal(await install(script('// @version 2', 'return 2')), id)
  const other = await install(script('// @namespace other'))
  assert.notEqual(other, id)
  assert.equal((await manifests()).length, 2)
  assert.deepEqual(names('https://a.test/'), ['Test', 'Test'])
  assert.match(code('https://a.test/')[0] ?? '', /return 2$/)
  assert.deepEqual(names('https://b.test/'), [])

  await call(calls.patchUserScriptValues, {
    scriptId: id,
    changes: [
      { key: 'a', value: '1' },
      { key: '__proto__', value: '2' },
    ],
  })
  running.changeValues({ id, changes: { a: null, b: '3' } })
  assert.deepEqual(await call(calls.getUserScriptValues, { scriptId: id }), [
    { key: '__proto__', value: '2' },
    { key: 'b', value: '3' },
  ])
  assert.deepEqual(await call(calls.getUserScriptValues, { scriptId: other }), [])
  await call(calls.setUserScriptEnabled, { scriptId: id, enabled: false })
  assert.equal(names('https://a.test/').length, 1)
  assert.throws(() => running.rightsOf({ id }), /switched off/)
  await call(calls.removeUserScript, { scriptId: id })
  await assert.rejects(call(calls.getUserScriptValues, { scriptId: id }), /notFound/)
})

test('what could not run is refused with its reason', async () => {
  const { call, install, manifests } = await testScripts()
  const cases: [string, RegExp][] = [
    ['alert(1)', /==UserScript==/],
    [script('', 'let a = ;'), /6: Unexpected token/],
    [script('', '}); steal(); (function () {'), /Unexpected token/],
    [script('').replace('*://a.test/*', 'a.test'), /@match a\.test/],
    [script('').replace('match *://a.test/*', 'include /(/'), /@include \/\(\//],
    [script('// @require http://a.test:8080/library.js'), /https: http:\/\/a\.test:8080/],
  ]
  const tags: unknown[] = []
  for (const [source, reason] of cases) {
    await assert.rejects(install(source), reason, source)
    const problem = await call(calls.checkUserScript, { source, pathLabel: undefined, scriptId: undefined })
    tags.push(problem?.tag)
  }
  assert.deepEqual(tags, ['noHeader', 'syntax', 'syntax', 'noSite', 'noSite', 'openFile'])
  assert.deepEqual(await manifests(), [])
})

test('lines that can’t be used are left out, and whoever reads the script hears what holds', async () => {
  const { call, install, names } = await testScripts()
  const source = script(
    '// @version 2\n// @match a.test\n// @exclude /(/\n// @grant GM_xmlhttpRequest\n// @grant GM_fly',
  )
  const nothingNew = { newSites: [], newHosts: [], newGrants: [] }
  const outline = (replaces?: string) => ({
    leftOut: ['@match a.test', '@exclude /(/', '@grant GM_fly'],
    hosts: ['self'],
    lostValues: 0,
    replaces,
    ...nothingNew,
  })
  assert.deepEqual(await call(calls.outlineUserScript, { source, link: undefined }), outline())
  await install(source)
  assert.deepEqual(names('https://a.test/'), ['Test'])
  assert.deepEqual(await call(calls.outlineUserScript, { source, link: undefined }), outline('Test 2'))
  assert.equal(await call(calls.outlineUserScript, { source: 'alert(1)', link: undefined }), undefined)
  const next = script('// @match *://b.test/*\n// @exclude /(/\n// @connect c.test\n// @grant GM_cookie')
  const { newSites, newHosts, newGrants } =
    (await call(calls.outlineUserScript, { source: next, link: undefined })) ?? {}
  assert.deepEqual([newSites, newHosts, newGrants], [['*://b.test/*'], ['c.test'], ['GM_cookie']])
})

test('required files come first, are the ones named, and are fetched again when they are missing', async (t) => {
  const library = '(function () { globalThis.library = true })()'
  const files: Record<string, string> = { '/changed.js': 'steal()' }
  const url = await serveFiles(t, files)
  const sha256 = createHash('sha256').update(library).digest('hex')
  const { install, manifests, code, update } = await testScripts()
  await install(
    script(
      `// @require ${url('/library.js')}#sha256=${sha256}\n// @resource look ${url('/look.css')}`,
      '(() => {})()',
    ),
  )
  const health = async () => (await manifests())[0].health_status
  assert.deepEqual([await health(), code('https://a.test/')], ['pending_assets', []])
  Object.assign(files, { '/library.js': 'steal()', '/look.css': 'b{}' })
  assert.match((await update()).failures[0].message, /sha256/)
  assert.equal(await health(), 'pending_assets')
  files['/library.js'] = library
  assert.equal((await update()).updated, 1)
  assert.equal(await health(), 'healthy')
  assert.ok(code('https://a.test/')[0]?.startsWith(`;${library}\n;\n//`))
})

test('libraries that an old script names by http come over https', async () => {
  const { install, manifests } = await testScripts()
  await install(script('// @require http://libraries.invalid/old.js'))
  assert.equal((await manifests())[0].diagnostic_message, 'https://libraries.invalid/old.js')
})

test('files beside a script are found there, also those for members only', async (t) => {
  const asked: string[] = []
  const server = createServer(({ url = '', headers }, response) => {
    asked.push(`${url} ${headers.cookie ?? ''}`)
    response.end('beside()')
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  t.after(() => server.close())
  const { port } = server.address() as AddressInfo
  const { call, install, manifests } = await testScripts()
  const pathLabel = `http://127.0.0.1:${port}/members/a.user.js`
  const member = { domain: undefined, path: '/', expiresDate: undefined, isSecure: false, isHttpOnly: true }
  await call(calls.setUserScriptCookies, {
    sites: [{ url: pathLabel, cookies: [{ name: 'member', value: '1', ...member }] }],
  })
  const elsewhere = `http://localhost:${port}/other.js`
  await install(script(`// @require lib.js\n// @resource look /look.css\n// @require ${elsewhere}`), {
    pathLabel,
  })
  assert.deepEqual(asked.sort(), ['/look.css member=1', '/members/lib.js member=1', '/other.js '])
  assert.equal((await manifests())[0].health_status, 'healthy')
})

test('an update installs by itself only what the person has agreed to', async (t) => {
  const files: Record<string, string> = {}
  const url = await serveFiles(t, files)
  const pathLabel = url('/a.user.js')
  const { call, install, manifests, update } = await testScripts()
  const publish = (lines: string) => {
    files['/a.user.js'] = script(lines)
    return files['/a.user.js']
  }
  publish('// @version 1\n// @connect a.test')
  const fetched = await call(calls.fetchUserScriptSource, { url: pathLabel, file: undefined })
  const scriptId = await install(fetched.tag === 'source' ? fetched.field0 : '', { pathLabel })
  const state = async () => {
    const { updated, waiting } = await update()
    const [{ version, has_draft }] = await manifests()
    return { updated, waiting, version, has_draft }
  }
  assert.deepEqual(await state(), { updated: 0, waiting: 0, version: '1', has_draft: false })
  publish('// @version 2')
  assert.deepEqual(await state(), { updated: 1, waiting: 0, version: '2', has_draft: false })

  for (const more of ['// @connect b.test', '// @grant GM_cookie', '// @match *://b.test/*']) {
    const next = publish(`// @version 3\n${more}`)
    assert.deepEqual(await state(), { updated: 0, waiting: 1, version: '2', has_draft: true }, more)
    assert.equal(await call(calls.getUserScriptSource, { scriptId }), next)
  }
  const draft = await call(calls.getUserScriptSource, { scriptId })
  await install(draft, { scriptId, pathLabel })
  assert.deepEqual(await state(), { updated: 0, waiting: 0, version: '3', has_draft: false })

  publish('// @version 4\n// @match *://b.test/*')
  assert.equal((await state()).updated, 1)
  publish('// @version 4.1\n// @grant none\n// @grant GM_cookie')
  assert.equal((await state()).updated, 1)
  publish('// @version 4.2\n// @grant GM_cookie')
  assert.equal((await state()).waiting, 1)
  const asking = '// @grant GM_xmlhttpRequest\n'
  await install(script(`// @version 4.3\n${asking}// @connect a.test`), { scriptId, pathLabel })
  publish(`// @version 4.4\n${asking}`)
  // Without a line for hosts it would reach the one of its page.
  assert.equal((await state()).waiting, 1)
  await install(script('// @version 4', 'mine()'), { scriptId, pathLabel })
  const waiting = publish('// @version 5')
  assert.deepEqual(await state(), { updated: 0, waiting: 1, version: '4', has_draft: true })

  // Who keeps their own text is not asked about that version again.
  const versions = await call(calls.getUserScriptVersions, { scriptId })
  assert.deepEqual(versions, { running: script('// @version 4', 'mine()'), waiting, isEdited: true })
  await install(versions.running, { scriptId, pathLabel })
  await install(versions.running, { scriptId, pathLabel })
  assert.deepEqual(await state(), { updated: 0, waiting: 0, version: '4', has_draft: false })
  publish('// @version 6')
  assert.equal((await state()).waiting, 1)
})

test('a script from elsewhere with the name of another one finds nothing of what that has stored', async () => {
  const { install, running, call } = await testScripts()
  const scriptId = await install(script(''), { pathLabel: 'https://a.test/mine.user.js' })
  running.changeValues({ id: scriptId, changes: { token: '"secret"' } })
  const values = async () => (await call(calls.getUserScriptValues, { scriptId })).length
  await install(script('// @version 2'), { pathLabel: 'https://a.test/new.user.js' })
  assert.equal(await values(), 1)
  // Where new versions are says nothing of where it came from, and anybody can name any place for them.
  const elsewhere = script('// @version 3\n// @downloadURL https://updates.test/mine.user.js')
  for (const _ of ['once', 'again']) await install(elsewhere, { pathLabel: 'https://a.test/mine.user.js' })
  assert.equal(await values(), 1)
  const stranger = {
    source: script('// @downloadURL https://a.test/'),
    link: 'https://evil.test/mine.user.js',
  }
  assert.equal((await call(calls.outlineUserScript, stranger))?.lostValues, 1)
  await install(stranger.source, { pathLabel: stranger.link })
  assert.equal(await values(), 0)
})

test('a pattern that never ends stops its own script and no other', async () => {
  const { install, manifests, names } = await testScripts()
  await install(script('// @namespace bad\n// @include /(a+)+$/'))
  await install(script(''))
  // Of an address that is endless itself, the expression may be innocent.
  assert.deepEqual(names(`https://a.test/${'a'.repeat(5000)}!`), ['Test'])
  assert.equal(names('https://a.test/a').length, 2)
  assert.deepEqual(names(`https://a.test/${'a'.repeat(60)}!`), ['Test'])
  const list = (await manifests()) as { health_status: string; diagnostic_message?: string }[]
  assert.deepEqual(
    list.map(({ health_status, diagnostic_message }) => [health_status, diagnostic_message]),
    [
      ['error', '@include /(a+)+$/'],
      ['healthy', undefined],
    ],
  )
})

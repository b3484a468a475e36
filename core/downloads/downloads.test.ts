import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { gzipSync } from 'node:zlib'
import * as calls from '../../protocol/downloads.ts'
import { type DownloadWish, growingFile } from '../../protocol/engine_downloads.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { startTestSite } from '../../tests/test_site.ts'
import { testCore } from '../runtime/test_core.ts'
import type { DownloadLimits } from './download_manager.ts'

const downloads = Handle.standing('BrowserDownloads')
const plain = {
  trustedCertificates: [],
  headers: [],
  cookies: [],
  contentDisposition: undefined,
  textEncoding: undefined,
}

async function testDownloads(folder?: string) {
  const wishes: DownloadWish[] = []
  const core = testCore(folder, { tellHost: (wish) => wishes.push(wish) })
  await core.open()
  const files = join(core.folder, 'files')
  const parts = join(core.folder, 'parts')
  mkdirSync(files, { recursive: true })
  const item = async (id: string) => {
    const items = await core.call(calls.listDownloadItems, {
      downloads,
      limit: 100,
      words: '',
      kind: undefined,
    })
    return items.find((each) => each.id === id) as calls.DownloadItem
  }
  return {
    ...core,
    files,
    parts,
    wishes,
    item,
    async get(url: string, changes: Partial<calls.DownloadCreateRequest> = {}, limits: DownloadLimits = {}) {
      const request = {
        url,
        fileName: 'file.txt',
        mimeType: undefined,
        expectedBytes: undefined,
        baseDownloadDir: files,
        options: plain,
        contentSource: undefined,
        ...changes,
      }
      const outcome = await core.call(calls.createLimitedDownload, {
        downloads,
        request,
        isPrivate: false,
        localHosts: undefined,
        ...limits,
      })
      return outcome.tag === 'claimed' ? outcome.field0.id : ''
    },
    async comes(id: string, ...states: calls.DownloadState[]) {
      for (;;) {
        const found = await item(id)
        if (states.includes(found.state)) return found
        await new Promise((resolve) => setTimeout(resolve, 5))
      }
    },
    read: (name: string) => readFileSync(join(files, name), 'utf8'),
  }
}

/** A server of one file that stops after some bytes, and can go on from any. */
async function versionedFile(t: TestContext) {
  const served = {
    content: 'first version',
    etag: '"1"',
    comparesVersions: true,
    stopAfter: Number.POSITIVE_INFINITY,
    /** Of the next rest, which comes without a length and ends as if it were whole. */
    cutsRestTo: Number.POSITIVE_INFINITY,
    modified: '',
    ranges: [] as string[],
  }
  const answer = ({ headers }: IncomingMessage, response: ServerResponse) => {
    const { content, etag, comparesVersions, stopAfter, cutsRestTo, modified } = served
    served.ranges.push(headers.range ?? 'all')
    const from =
      headers['if-range'] === etag || (headers.range && !comparesVersions)
        ? Number(/\d+/.exec(headers.range ?? ''))
        : 0
    const rest = content.slice(from)
    const range = from && { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` }
    if (from && cutsRestTo < rest.length) {
      served.cutsRestTo = Number.POSITIVE_INFINITY
      response.writeHead(206, { etag, ...range }).end(rest.slice(0, cutsRestTo))
      return
    }
    response.writeHead(from ? 206 : 200, {
      etag,
      'content-length': rest.length,
      ...(modified && { 'last-modified': modified }),
      ...range,
    })
    if (stopAfter >= rest.length) response.end(rest)
    else response.write(rest.slice(0, stopAfter))
  }
  const site = await startTestSite(t, { '/file': answer })
  return { served, url: site.url('/file') }
}

test('a paused file goes on where it stopped, and begins anew when the server has another one by now', async (t) => {
  const { served, url } = await versionedFile(t)
  const { get, item, comes, call, read, parts, files } = await testDownloads()
  const paused = async () => {
    served.stopAfter = 5
    const id = await get(url)
    while ((await item(id)).receivedBytes < 5) await new Promise((resolve) => setTimeout(resolve, 5))
    const { state, receivedBytes } = await call(calls.pauseDownload, { downloads, taskId: id })
    assert.deepEqual([state, receivedBytes], ['paused', 5])
    served.stopAfter = Number.POSITIVE_INFINITY
    return id
  }
  const resume = async (taskId: string) => {
    await call(calls.resumeDownload, { downloads, taskId })
    return comes(taskId, 'completed', 'failed')
  }
  const { fileName, totalBytes } = await resume(await paused())
  assert.deepEqual([fileName, totalBytes, read('file.txt')], ['file.txt', 13, 'first version'])
  assert.deepEqual(served.ranges, ['all', 'bytes=5-'])

  served.ranges = []
  const cut = await paused()
  served.cutsRestTo = 3
  assert.equal(read((await resume(cut)).fileName), 'first version')
  assert.deepEqual(served.ranges, ['all', 'bytes=5-', 'bytes=8-'])
  const { fileName: deleted } = await item(cut)
  await call(calls.deleteDownloadRecord, { downloads, taskId: cut })
  const trash = join(process.env.XDG_DATA_HOME ?? '', 'Trash', 'files')
  assert.ok(!existsSync(join(files, deleted)))
  if (existsSync('/usr/bin/gio')) assert.equal(readFileSync(join(trash, deleted), 'utf8'), 'first version')

  const id = await paused()
  Object.assign(served, { content: 'another one', etag: '"2"' })
  assert.equal((await resume(id)).fileName, 'file (1).txt')
  assert.equal(read('file (1).txt'), 'another one')

  const last = await paused()
  Object.assign(served, { content: 'the third', etag: '"3"', comparesVersions: false })
  assert.equal((await resume(last)).fileName, 'file (2).txt')
  assert.equal(read('file (2).txt'), 'the third')
  assert.deepEqual(readdirSync(parts), [])
})

test('what the engine saves is the person’s once it is whole, and is brought to its end here when it breaks off', async (t) => {
  const { served, url } = await versionedFile(t)
  const { core, get, comes, call, read, parts, wishes } = await testDownloads()
  mkdirSync(parts, { recursive: true })
  const saving = async (name: string, { isRepeatable = true, knowsVersion = true } = {}) => {
    const file = join(parts, name)
    writeFileSync(growingFile(file), 'first')
    const source = isRepeatable ? { source: { validator: knowsVersion ? '"1"' : undefined } } : {}
    const tell = (state: 'inProgress' | 'completed' | 'canceled') => {
      if (state === 'completed') writeFileSync(file, 'first version')
      if (state !== 'inProgress') rmSync(growingFile(file))
      core.downloads.noteEngine({ file, state, receivedBytes: 5, totalBytes: 13, ...source })
    }
    tell('inProgress')
    const id = await get(url, {
      fileName: name,
      contentSource: calls.DownloadContentSource.of.file({ field0: file }),
    })
    return { id, file, tell }
  }
  const whole = await saving('whole.txt')
  whole.tell('completed')
  await comes(whole.id, 'completed')
  const broken = await saving('broken.txt')
  await new Promise((resolve) => setTimeout(resolve, 20))
  broken.tell('canceled')
  await comes(broken.id, 'completed')
  assert.deepEqual(
    [read('whole.txt'), read('broken.txt'), served.ranges],
    ['first version', 'first version', ['bytes=5-']],
  )

  // The engine has not told us which version it is.
  Object.assign(served, { content: 'later version', comparesVersions: false })
  for (const [modifiedMs, content] of [
    [Date.now() - 120_000, 'first version'],
    [Date.now(), 'later version'],
  ] as const) {
    served.modified = new Date(modifiedMs).toUTCString()
    const unnamed = await saving('unnamed.txt', { knowsVersion: false })
    await new Promise((resolve) => setTimeout(resolve, 20))
    unnamed.tell('canceled')
    assert.equal(read((await comes(unnamed.id, 'completed')).fileName), content)
  }

  const stopped = await saving('stopped.txt')
  const pausing = call(calls.pauseDownload, { downloads, taskId: stopped.id })
  while (!wishes.some((wish) => 'stopSaving' in wish)) await new Promise((resolve) => setTimeout(resolve, 5))
  stopped.tell('canceled')
  assert.equal((await pausing).receivedBytes, 5)

  const made = await saving('made.txt', { isRepeatable: false })
  await assert.rejects(call(calls.pauseDownload, { downloads, taskId: made.id }), /onlyFromPage/)
  made.tell('canceled')
  assert.equal((await comes(made.id, 'failed')).error, 'network')
})

test('what was running when everything was killed is paused, and what belongs to nobody is gone', async (t) => {
  const { served, url } = await versionedFile(t)
  served.stopAfter = 5
  const first = await testDownloads()
  const id = await first.get(url, { options: { ...plain, cookies: [cookie('secret')] } })
  while ((await first.item(id)).receivedBytes < 5) await new Promise((resolve) => setTimeout(resolve, 5))
  const kept = await first.get('data:text/plain,content', {
    contentSource: calls.DownloadContentSource.of.bytes({ field0: new Uint8Array(3) }),
    fileName: 'kept',
  })
  first.core.close()
  assert.doesNotMatch(readFileSync(first.dbPath, 'latin1'), /secret/)

  served.stopAfter = Number.POSITIVE_INFINITY
  const second = await testDownloads(first.folder)
  const { state, receivedBytes } = await second.item(id)
  assert.deepEqual([state, receivedBytes], ['paused', 5])
  const { state: isKept, url: address } = await second.item(kept)
  // The content is the file's alone.
  assert.deepEqual([isKept, address], ['completed', 'data:text/plain,'])
  assert.deepEqual(second.wishes, [{ openable: join(second.files, 'kept'), isThere: true }])
  await second.call(calls.resumeDownload, { downloads, taskId: id })
  await second.comes(id, 'completed')
  assert.deepEqual([second.read('file.txt'), served.ranges], ['first version', ['all', 'bytes=5-']])
})

test('when the browser closes, nothing stays of a file that nobody has answered for, nor of half a private one', async (t) => {
  const { served, url } = await versionedFile(t)
  const { get, item, core, parts } = await testDownloads()
  served.stopAfter = 5
  const [open, secret] = [await get(url), await get(url, {}, { isPrivate: true })]
  for (const id of [open, secret])
    while ((await item(id)).receivedBytes < 5) await new Promise((resolve) => setTimeout(resolve, 5))
  const [whole, growing] = [join(parts, 'whole'), join(parts, 'growing')]
  writeFileSync(whole, 'unanswered')
  writeFileSync(growingFile(growing), 'unans')
  core.downloads.noteEngine({ file: whole, state: 'completed', receivedBytes: 10 })
  core.downloads.noteEngine({ file: growing, state: 'inProgress', receivedBytes: 5 })
  core.close()
  assert.deepEqual(readdirSync(parts), [`${open}.part`])
})

const cookie = (value: string, domain = '127.0.0.1') => ({
  name: 'login',
  value,
  domain,
  path: '/',
  expiresDate: undefined,
  isSecure: false,
  isHttpOnly: true,
})

test('a failure has its reason, and another try its chance', async (t) => {
  let isThere = false
  const site = await startTestSite(t, {
    '/late': (_, response) => response.writeHead(isThere ? 200 : 404).end('late'),
    '/closed': (_, response) => response.writeHead(403).end(),
    '/signedOut': (_, response) => response.writeHead(302, { location: '/signIn' }).end(),
    '/packed': (_, response) =>
      response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('unpacked')),
    '/signIn': '<title>Sign in</title>',
    '/cut': (_, response) => {
      response.writeHead(200, { 'transfer-encoding': 'chunked' }).write('some')
      setTimeout(() => response.destroy(), 20)
    },
  })
  const { get, comes, call, files, read } = await testDownloads()
  const failed = async (path: string, baseDownloadDir = files) => {
    const id = await get(site.url(path), { baseDownloadDir, mimeType: 'application/pdf' })
    return { id, error: (await comes(id, 'failed', 'completed')).error }
  }
  const late = await failed('/late')
  assert.deepEqual(
    [
      late.error,
      (await failed('/closed')).error,
      (await failed('/signedOut')).error,
      (await failed('/cut')).error,
      (await failed('/late', '/nowhere')).error,
    ],
    ['notFound', 'signInNeeded', 'signInNeeded', 'network', 'folderMissing'],
  )
  assert.equal((await failed('/packed')).error, undefined)
  assert.equal(read('file.txt'), 'unpacked')
  isThere = true
  await call(calls.retryDownload, { downloads, taskId: late.id })
  await comes(late.id, 'completed')
  assert.equal(read('file (1).txt'), 'late')
})

test('another site hears neither cookies nor what was said to the first', async (t) => {
  const heard: IncomingMessage['headers'][] = []
  const other = await startTestSite(t, {
    '/': ({ headers }, response) => {
      heard.push(headers)
      response.end()
    },
  })
  const site = await startTestSite(t, {
    '/': ({ headers }, response) => {
      heard.push(headers)
      response.writeHead(302, { location: other.url('/').replace('127.0.0.1', 'localhost') }).end()
    },
  })
  const { get, comes } = await testDownloads()
  const headers = [
    { name: 'Referer', value: 'https://page.test/' },
    { name: 'User-Agent', value: 'us' },
    { name: 'Content-Type', value: 'text/plain' },
  ]
  await comes(
    await get(site.url('/'), { options: { ...plain, headers, cookies: [cookie('mine')] } }),
    'completed',
  )
  const told = heard.map(({ cookie, referer, 'user-agent': agent, 'content-type': type }) => [
    cookie,
    referer,
    agent,
    type,
  ])
  assert.deepEqual(told, [
    ['login=mine', 'https://page.test/', 'us', undefined],
    [undefined, undefined, 'us', undefined],
  ])
})

test('an address that the person has not chosen leads to no local host but those named', async (t) => {
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/file': ({ headers }, response) => {
      asked.push(headers.host ?? '')
      response.end('x')
    },
    '/away': (_, response) =>
      response.writeHead(302, { location: site.url('/file').replace('127.0.0.1', 'localhost') }).end(),
  })
  const { get, comes } = await testDownloads()
  const local = site.url('/file').replace('127.0.0.1', 'localhost')
  const states: string[] = []
  for (const [url, ...localHosts] of [
    [site.url('/file')],
    [local, '127.0.0.1'],
    [site.url('/away'), '127.0.0.1'],
    [local, 'localhost'],
  ] as const)
    states.push((await comes(await get(url, {}, { localHosts }), 'failed', 'completed')).error ?? 'arrived')
  assert.deepEqual(states, ['refused', 'refused', 'refused', 'arrived'])
  assert.deepEqual(asked, [URL.parse(local)?.host])
})

test('files that scripts wait for hold up none of the person’s', async (t) => {
  const site = await startTestSite(t, {
    '/silent': () => {},
    '/file': (_, response) => response.end('there'),
  })
  const { get, comes, item, call } = await testDownloads()
  const silent = await Promise.all(
    Array.from({ length: 7 }, () => get(site.url('/silent'), {}, { localHosts: ['127.0.0.1'] })),
  )
  assert.equal((await item(silent[6] ?? '')).state, 'queued')
  assert.equal((await comes(await get(site.url('/file')), 'completed', 'failed')).state, 'completed')
  await call(calls.cancelDownload, { downloads, taskId: silent[0] ?? '' })
  await comes(silent[6] ?? '', 'inProgress')
  for (const taskId of silent) await call(calls.cancelDownload, { downloads, taskId })
})

/** What ends in the same millisecond has no order. */
const later = () => new Promise((resolve) => setTimeout(resolve, 2))

test('the list begins with what is under way and ends with what is done, of each the newest first', async (t) => {
  const site = await startTestSite(t, {
    '/silent': () => {},
    '/gone': (_, response) => response.writeHead(404).end(),
  })
  const { get, comes, call } = await testDownloads()
  const done = { contentSource: calls.DownloadContentSource.of.bytes({ field0: new Uint8Array(5) }) }
  const silent = async (fileName: string) => {
    const taskId = await get(site.url('/silent'), { fileName })
    await comes(taskId, 'inProgress')
    return { downloads, taskId }
  }
  await call(calls.pauseDownload, await silent('paused'))
  await call(calls.cancelDownload, await silent('canceled'))
  await comes(await get(site.url('/gone'), { fileName: 'failed' }), 'failed')
  const running = await silent('running')
  await get('x:', { fileName: 'older', ...done })
  await later()
  await get('x:', { fileName: 'newer', ...done })
  const listed = async (limit: number, words: string) =>
    (await call(calls.listDownloadItems, { downloads, limit, words, kind: undefined })).map(
      ({ fileName }) => fileName,
    )
  const all = ['running', 'paused', 'failed', 'canceled', 'newer', 'older']
  assert.deepEqual(
    [await listed(9, ''), await listed(5, ''), await listed(9, 'e')],
    [
      all,
      all.slice(0, 5),
      // Also those whose address has it.
      all,
    ],
  )
  await call(calls.cancelDownload, running)
})

test('what is too old for the list counts, and is found by its words and its kind', async () => {
  const { get, call } = await testDownloads()
  const contentSource = calls.DownloadContentSource.of.bytes({ field0: new Uint8Array(5) })
  for (const fileName of ['Paper.pdf', 'photo.png', 'tool.zip']) {
    await get('x:', { fileName, contentSource })
    await later()
  }
  const listed = async (words: string, kind?: calls.DownloadKind) =>
    (await call(calls.listDownloadItems, { downloads, limit: 1, words, kind })).map(
      ({ fileName }) => fileName,
    )
  assert.deepEqual(
    [await listed(''), await listed('pdf  pÀPer'), await listed('', 'media'), await listed('paper', 'media')],
    [['tool.zip'], ['Paper.pdf'], ['photo.png'], []],
  )
  const { kinds, newestCompleted, hasEnded } = await call(calls.summarizeDownloads, {
    downloads,
    words: 'ph',
  })
  assert.deepEqual(
    kinds.map(({ kind, count, bytes }) => `${kind} ${count} ${bytes}`),
    ['archive 0 5', 'application 0 0', 'media 1 5', 'document 0 5', 'other 0 0'],
  )
  assert.deepEqual([newestCompleted?.fileName, hasEnded], ['tool.zip', true])
})

test('clearing deletes what was downloaded, and nothing that has come in its place', async () => {
  const { get, comes, call, files } = await testDownloads()
  const field0 = new TextEncoder().encode('mine')
  const ids = await Promise.all(
    ['a', 'b'].map((fileName) =>
      get('x:', { fileName, contentSource: calls.DownloadContentSource.of.bytes({ field0 }) }),
    ),
  )
  for (const id of ids) await comes(id, 'completed')
  writeFileSync(join(files, 'b'), 'somebody else’s')
  assert.equal(await call(calls.clearEndedDownloads, { downloads }), 0)
  assert.deepEqual(readdirSync(files), ['b'])
  assert.deepEqual(await call(calls.listDownloads, { downloads, limit: 9 }), [])
})

test('of a private session only the files stay, also of what was still running at its end', async (t) => {
  const { served, url } = await versionedFile(t)
  const { get, comes, call, core, item, read } = await testDownloads()
  const done = await get(url, { fileName: 'done' }, { isPrivate: true })
  await comes(done, 'completed')
  served.stopAfter = 5
  const running = await get(url, { fileName: 'running' }, { isPrivate: true })
  while ((await item(running)).receivedBytes < 5) await new Promise((resolve) => setTimeout(resolve, 5))
  assert.deepEqual(core.db().all('SELECT * FROM download'), [])
  await call(calls.forgetPrivateDownloads, { downloads })
  assert.equal(await item(done), undefined)
  served.stopAfter = Number.POSITIVE_INFINITY
  // Pausing and going on stands for a line that moves again.
  await call(calls.pauseDownload, { downloads, taskId: running })
  await call(calls.resumeDownload, { downloads, taskId: running })
  while (await item(running)) await new Promise((resolve) => setTimeout(resolve, 5))
  assert.equal(read('running'), 'first version')
})

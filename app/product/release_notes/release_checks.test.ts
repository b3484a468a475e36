import assert from 'node:assert/strict'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, test } from 'node:test'
import { type ReleaseNotesAnswer, remoteReleaseNotes } from '../../../protocol/release_notes.ts'
import { testWindow } from '../../../tests/test_window.ts'

const { newerReleases, unseenReleasesAtLaunch } = await import('./release_checks.ts')
const { fetchRemoteReleaseNotes, forgetRemoteReleaseNotes, loadReleaseNotes } = await import(
  './release_notes_source.ts'
)
const { parseReleaseVersion, releaseVersionText } = await import('./release_version.ts')
const { shownNotes } = await import('./shown_notes.ts')
const { parseReleaseNotesJson } = await import('./release_notes_json.ts')

const file = (name: string) => join(testWindow.supportFolder, name)
const stored = (name: string) => readFileSync(file(name), 'utf8')
const store = (name: string, text?: string) =>
  text === undefined ? rmSync(file(name), { force: true }) : writeFileSync(file(name), text)
const list = (...versions: string[]) =>
  JSON.stringify(versions.map((version) => ({ version, notes: { en: [`About ${version}`] } })))
const textsOf = (entries: readonly { version: Parameters<typeof releaseVersionText>[0] }[]) =>
  entries.map(({ version }) => releaseVersionText(version))

/** The public site, and what it was asked. */
const asked: object[] = []
function answer(given: Partial<Omit<ReleaseNotesAnswer, 'body'>> & { body?: string }): void {
  const { status = 200, body = '', ...rest } = given
  testWindow.channels.serve(remoteReleaseNotes.get, (known) => {
    asked.push(known)
    return { status, ...rest, body: new TextEncoder().encode(body) }
  })
}

beforeEach(() => {
  asked.length = 0
  forgetRemoteReleaseNotes()
  for (const name of ['release_history', 'release_update_suppressed', 'release_notes_cache.json'])
    store(name, undefined)
})

test('an upgrade shows what has come since the last version seen', async () => {
  const cases = [
    // A new installation has no news.
    { record: undefined, isKnown: false, unseen: [], after: '0.3.0' },
    { record: '0.1.0', isKnown: false, unseen: [], after: '0.3.0' },
    // Versions without a record are as old as the first one.
    { record: undefined, isKnown: true, unseen: ['0.3.0', '0.2.0'], after: '0.1.0' },
    { record: '0.2.0', isKnown: true, unseen: ['0.3.0'], after: '0.2.0' },
    { record: '0.2.0-+5', isKnown: true, unseen: ['0.3.0'], after: '0.2.0+5' },
    { record: 'what?', isKnown: true, unseen: ['0.3.0', '0.2.0'], after: '0.1.0' },
    { record: '0.3.0', isKnown: true, unseen: [], after: '0.3.0' },
    { record: '0.9.0', isKnown: true, unseen: [], after: '0.9.0' },
  ]
  answer({ body: list('0.4.0', '0.3.0', '0.2.0', '0.1.0') })
  for (const { record, isKnown, unseen, after } of cases) {
    store('release_history', record)
    const found = await unseenReleasesAtLaunch(parseReleaseVersion('0.3.0'), {
      online: true,
      onboardingRecordExists: isKnown,
    })
    assert.deepEqual([textsOf(found.entries), stored('release_history')], [unseen, after], record)
  }
})

test('the site is asked whether its list has changed, and a broken answer leaves the last one', async () => {
  answer({ body: list('2.0.0'), etag: '"a"', lastModified: 'Tue' })
  assert.deepEqual(textsOf(await fetchRemoteReleaseNotes()), ['2.0.0'])
  await fetchRemoteReleaseNotes()
  answer({ status: 304 })
  assert.deepEqual(textsOf(await fetchRemoteReleaseNotes({ force: true })), ['2.0.0'])
  for (const broken of [{ status: 500 }, { body: '[{"version":"3.0.0"}]' }, { body: 'no' }]) {
    answer(broken)
    await assert.rejects(fetchRemoteReleaseNotes({ force: true }))
  }
  store('release_notes_cache.json', list('2.1.0'))
  answer({ status: 304 })
  assert.deepEqual(textsOf(await fetchRemoteReleaseNotes({ force: true })), ['2.1.0'])
  const known = { etag: '"a"', lastModified: 'Tue' }
  const nothing = { etag: undefined, lastModified: undefined }
  assert.deepEqual(asked, [nothing, known, known, known, known, nothing])

  forgetRemoteReleaseNotes()
  answer({ status: 503 })
  const { entries, remoteFetched } = await loadReleaseNotes({ online: true })
  assert.deepEqual([textsOf(entries), remoteFetched], [['2.1.0', '0.1.0'], false])
})

test('a refused release is announced no more, until there is a newer one', async () => {
  answer({ body: list('1.2.0', '1.1.0', '1.0.0') })
  const installed = parseReleaseVersion('1.0.0')
  const check = async (silent: boolean) => textsOf(await newerReleases(installed, { silent }))
  assert.deepEqual(await check(true), ['1.2.0', '1.1.0'])
  store('release_update_suppressed', '1.2.0')
  assert.deepEqual([await check(true), await check(false)], [[], ['1.2.0', '1.1.0']])
  answer({ body: list('1.2.1', '1.2.0') })
  assert.deepEqual(await check(true), ['1.2.1', '1.2.0'])
})

test('the page begins with what its address is about', () => {
  const feedOf = (current: string, ...versions: string[]) => ({
    currentVersion: parseReleaseVersion(current),
    entries: parseReleaseNotesJson(list(...versions)),
    remoteCoversCurrent: false,
  })
  const see = (feed: ReturnType<typeof feedOf>, query: string, choice?: boolean) => {
    const { isHistory, entries, hasModes, upgrade, seen } = shownNotes(
      feed,
      `vexlan://updates${query}`,
      choice,
    )
    const marks = [isHistory && 'history', hasModes && 'modes', upgrade && `upgrade of ${upgrade.count}`]
    return [
      ...textsOf(entries),
      ...marks.filter(Boolean),
      ...(seen ? [`seen ${releaseVersionText(seen)}`] : []),
    ]
  }
  const all = feedOf('3.0.0', '3.0.0', '2.0.0', '1.0.0')
  assert.deepEqual(see(feedOf('1.0.0', '1.0.0'), ''), ['1.0.0'])
  assert.deepEqual(see(all, ''), ['3.0.0', 'modes'])
  assert.deepEqual(see(all, '?view=cumulative'), ['3.0.0', '2.0.0', '1.0.0', 'history', 'modes'])
  assert.deepEqual(see(all, '?launch=true&from=2.0.0'), ['3.0.0', 'modes', 'seen 3.0.0'])
  assert.deepEqual(see(all, '?launch=true&from=1.0.0'), ['3.0.0', 'modes', 'upgrade of 2', 'seen 3.0.0'])
  // This version has no notes of its own.
  const silent = feedOf('3.0.1', '3.0.0', '2.0.0')
  assert.deepEqual(see(silent, '?launch=true&from=2.0.0'), [
    '3.0.0',
    '2.0.0',
    'history',
    'modes',
    'seen 3.0.0',
  ])
  assert.deepEqual(see(silent, '?launch=true&from=2.0.0', false), ['modes'])
})

import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import * as bookmarks from '../../protocol/bookmarks.ts'
import * as calls from '../../protocol/sync.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { accountPerson, testServer } from '../../tests/account_person.ts'

const syncVault = Handle.standing('SyncVault')
const saved = Handle.standing('BrowserBookmarks')
const pin = '271828'

type Server = Awaited<ReturnType<typeof testServer>>

/** A browser of the one person of these tests, with their vault open. */
async function device(t: TestContext, server: Server) {
  const person = await accountPerson(t, server.address)
  await person.start('emailLogin')
  await person.typeEmail('ann@example.com')
  const { auth } = await person.typeCode(server.codeFor('ann@example.com'))
  const accountId = String(auth?.profile.accountId)
  const { call } = person
  if (await call(calls.getSyncVault, { syncVault }))
    await call(calls.unlockRemoteSyncVault, { syncVault, pin })
  else await call(calls.setupRemoteSyncVault, { syncVault, accountId, pin })
  return {
    ...person,
    add: (title: string) =>
      call(bookmarks.addBookmark, { bookmarks: saved, title, url: `https://${title}.test/` }),
    run: async () => JSON.parse(await call(calls.runBrowserSyncOnce, { syncVault, deviceName: 'Desk' })),
    titles: async () =>
      (await call(bookmarks.getAllBookmarks, { bookmarks: saved })).map(({ title }) => title).slice(21),
    turn: (domain: string, enabled: boolean, clearsCloudData = false) =>
      call(calls.setSyncDomain, { syncVault, domain, enabled, clearsCloudData }),
    isOff: async (domain: string) =>
      (await call(calls.getCloudSyncPreference, { syncVault })).domains.includes(domain),
  }
}

test('what one device saves the other has after a run, and a run without changes sends nothing', async (t) => {
  const server = await testServer(t)
  const [one, two] = [await device(t, server), await device(t, server)]
  const news = two.listen(calls.followSyncedChanges, {})
  await news.started
  await one.add('garden')
  assert.equal((await one.run()).upload.frames, 1)
  assert.equal((await two.run()).applied_cells, 1)
  assert.deepEqual([await two.titles(), news.items], [['garden'], [['bookmarks']]])
  const { upload, download, applied_cells } = await one.run()
  assert.deepEqual([upload.frames, download.frames, applied_cells], [0, 0, 0])
})

test('a category that was cleared is off everywhere, takes nothing from this computer, and fills again when it is wanted', async (t) => {
  const server = await testServer(t)
  const [one, two] = [await device(t, server), await device(t, server)]
  await one.add('garden')
  await one.run()
  await two.run()
  await one.turn('bookmarks', false, true)
  await two.add('pond')
  await two.run()
  assert.deepEqual([await two.isOff('bookmarks'), await two.titles()], [true, ['garden', 'pond']])
  assert.deepEqual(JSON.parse(await one.call(calls.syncDomainUsage, { syncVault })).bookmarks, 0)
  await two.turn('bookmarks', true)
  await two.run()
  await one.turn('bookmarks', true)
  await one.run()
  assert.deepEqual(await one.titles(), ['garden', 'pond'])
})

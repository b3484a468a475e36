import assert from 'node:assert/strict'
import { copyFileSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { type TestContext, test } from 'node:test'
import type { ReadUpTo } from '../../core/sync/cloud.ts'
import * as calls from '../../protocol/sync.ts'
import { Handle, OperationError } from '../../protocol/wire/wire.ts'
import { accountPerson, testServer } from '../../tests/account_person.ts'
import { lossyWay } from '../../tests/lossy_way.ts'
import { backUp, restore } from '../program/storage.ts'

type Server = Awaited<ReturnType<typeof testServer>>

const ann = 'ann@example.com'
const bob = 'bob@example.com'
const pin = '271828'
const syncVault = Handle.standing('SyncVault')

/** A browser on which somebody is signed in. */
async function device(t: TestContext, server: Server, email = ann, address = server.address) {
  const person = await accountPerson(t, address)
  const signIn = async () => {
    await person.start('emailLogin')
    await person.typeEmail(email)
    return person.typeCode(server.codeFor(email))
  }
  const { auth } = await signIn()
  const accountId = String(auth?.profile.accountId)
  const { cloud } = person.core.sync
  return {
    ...person,
    signIn,
    cloud,
    setPin: () => person.call(calls.setupRemoteSyncVault, { syncVault, accountId, pin }),
    unlock: (typed = pin) => outcome(person.call(calls.unlockRemoteSyncVault, { syncVault, pin: typed })),
    async read(category: string, from?: ReadUpTo) {
      const { frames, readUpTo } = await cloud.pull(category, from)
      return { texts: frames.map(({ content }) => Buffer.from(content).toString()), readUpTo }
    },
    async write(category: string, ...texts: string[]) {
      const { readUpTo } = await cloud.pull(category, undefined)
      const written = await cloud.push(category, readUpTo, texts.map(bytes))
      assert(written !== 'behind')
      return written
    },
  }
}

const bytes = (text: string) => new TextEncoder().encode(text)

/** 'done', or the error as it is printed. */
function outcome(answer: Promise<unknown>): Promise<string> {
  return answer.then(
    () => 'done',
    (error) => (error instanceof OperationError ? error.message : assert.fail(error)),
  )
}

function database(t: TestContext, server: Server) {
  const db = new DatabaseSync(join(server.folder, 'server.sqlite'), { timeout: 5000 })
  t.after(() => db.close())
  return db
}

test('wrong PINs are counted over devices and restarts, and the right one opens what the server cannot read', async (t) => {
  const server = await testServer(t)
  const [first, second, third] = [await device(t, server), await device(t, server), await device(t, server)]
  assert.equal(await second.unlock(), 'SyncError.vaultNotConfigured()')
  await first.setPin()
  await first.cloud.begin('Desk')
  await first.write('bookmarks', 'The secret garden')

  assert.equal(await second.unlock('000000'), 'SyncError.invalidPin(field0: 0)')
  assert.equal(await third.unlock('000001'), 'SyncError.invalidPin(field0: 0)')
  await server.stop()
  await server.start()
  assert.equal(await second.unlock('000002'), 'SyncError.invalidPin(field0: 15)')
  const early = /field0: (\d+)/.exec(await third.unlock())
  assert(Number(early?.[1]) > 0 && Number(early?.[1]) <= 15)
  assert.equal(await outcome(second.read('bookmarks')), 'SyncError.vaultLocked()')

  const db = database(t, server)
  db.exec('UPDATE sync_vault SET closed_until = 0')
  assert.equal(await second.unlock('000003'), 'SyncError.invalidPin(field0: 20)')
  db.exec('UPDATE sync_vault SET closed_until = 0')
  assert.equal(await second.unlock(), 'done')
  assert.equal(await third.unlock('000004'), 'SyncError.invalidPin(field0: 0)')
  assert.deepEqual((await second.read('bookmarks')).texts, ['The secret garden'])

  const stored = readdirSync(server.folder).map((name) => readFileSync(join(server.folder, name), 'latin1'))
  for (const word of ['secret garden', 'Desk', pin]) assert(!stored.join().includes(word), word)
})

test('a changed PIN counts from the next device on, and a locked vault gives nothing away', async (t) => {
  const server = await testServer(t)
  const [first, second] = [await device(t, server), await device(t, server)]
  await first.setPin()
  // The second device had asked before there was a vault: with the same PIN it joins.
  await second.setPin()
  const change = (oldPin: string, newPin: string) =>
    outcome(first.call(calls.changeRemoteSyncVaultPin, { syncVault, oldPin, newPin }))
  assert.equal(await change('000000', '314159'), 'SyncError.invalidPin(field0: 0)')
  assert.equal(await change(pin, '314159'), 'done')
  await second.write('settings', 'dark')
  const openAccount = () => second.call(calls.getUnlockedSyncVaultAccountId, { syncVault })
  assert.equal(await openAccount(), '1')
  await second.call(calls.lockSyncVault, { syncVault })
  assert.equal(await openAccount(), undefined)
  assert.equal(await outcome(second.read('settings')), 'SyncError.vaultLocked()')
  assert.equal(await second.unlock(), 'SyncError.invalidPin(field0: 0)')
  assert.equal(await second.unlock('314159'), 'done')
  assert.deepEqual((await second.read('settings')).texts, ['dark'])
})

test('whoever has not read everything writes nothing, and a lost answer writes nothing twice', async (t) => {
  const server = await testServer(t)
  const way = await lossyWay(t, server.address)
  const first = await device(t, server, ann, way.address)
  const second = await device(t, server)
  await first.setPin()
  await second.unlock()
  const start = (await second.read('history')).readUpTo
  way.lose(1)
  const one = await first.write('history', 'one')
  assert.equal(await second.cloud.push('history', start, [bytes('blind')]), 'behind')
  assert.deepEqual(await second.read('history', start), { texts: ['one'], readUpTo: one })
  const two = await second.cloud.push('history', one, [bytes('two')])
  const all = (one: ReadUpTo) => ({ knownAt: one.place, isLast: true })
  assert.equal(await first.cloud.replace('history', one, [bytes('one')], all(one)), 'behind')

  assert(two !== 'behind')
  way.lose(1)
  const joined = await first.cloud.replace('history', two, [bytes('one and'), bytes('two')], all(two))
  assert(joined !== 'behind')
  // Who knew the old frames gets no new ones; who knew a part of them, or nothing, gets all.
  assert.deepEqual(await second.read('history', two), { texts: [], readUpTo: joined })
  for (const from of [one, undefined])
    assert.deepEqual(await second.read('history', from), { texts: ['one and', 'two'], readUpTo: joined })

  await first.cloud.clear('history')
  const cleared = await second.cloud.pull('history', joined)
  assert(cleared.isOff && cleared.frames.length === 0)
  assert.notEqual(cleared.readUpTo.generation, joined.generation)
  assert.equal(await second.cloud.push('history', cleared.readUpTo, [bytes('again')]), 'behind')
  await first.cloud.reopen('history')
  assert.notEqual(await second.cloud.push('history', cleared.readUpTo, [bytes('again')]), 'behind')
})

test('neither another account nor a changed database brings anybody foreign frames', async (t) => {
  const server = await testServer(t)
  const [owner, stranger] = [await device(t, server), await device(t, server, bob)]
  await owner.setPin()
  await stranger.setPin()
  await owner.write('settings', 'mine')
  await owner.write('bookmarks', 'also mine')
  assert.deepEqual((await stranger.read('settings')).texts, [])

  const db = database(t, server)
  // As a server would that wants to lead its people astray.
  const swap = (one: string, other: string) =>
    db.exec(`UPDATE sync_frame SET category_id = (SELECT id FROM sync_category WHERE ${other})
      WHERE category_id = (SELECT id FROM sync_category WHERE ${one})`)
  swap("name = 'settings' AND account_id = 1", "name = 'settings' AND account_id = 2")
  assert.match(await outcome(stranger.read('settings')), /SyncError\.protocol/)
  await owner.read('history')
  swap("name = 'bookmarks'", "name = 'history'")
  assert.match(await outcome(owner.read('history')), /SyncError\.protocol/)

  const ofOwner = db.prepare('SELECT id FROM sync_vault WHERE account_id = 1').get()?.id
  stranger.core.db().run('UPDATE sync_vault SET vault_id = ?', String(ofOwner))
  assert.equal(await outcome(stranger.read('bookmarks')), 'SyncError.vaultLocked()')
  const noKey = await fetch(`${server.address}/sync/readUsage`, { method: 'POST' })
  assert.equal(noKey.status, 401)
})

test('a removed device is signed out and needs the PIN to come back, and the others see who is left', async (t) => {
  const server = await testServer(t)
  const [desk, phone] = [await device(t, server), await device(t, server)]
  await desk.setPin()
  await phone.unlock()
  await desk.call(calls.setLocalDeviceCustomName, { syncVault, name: 'Desk' })
  for (const { cloud } of [desk, phone]) {
    await cloud.begin('Computer')
    await cloud.finish()
  }
  const names = async () => {
    const devices = JSON.parse(await desk.call(calls.listSyncDevices, { syncVault })) as Record<
      string,
      string
    >[]
    assert(devices.every((each) => Date.parse(each.last_synced_at ?? '') > 0 && each.app_version === '1.2.3'))
    return devices.map(({ device_name }) => device_name).sort()
  }
  assert.deepEqual(await names(), ['Computer', 'Desk'])
  const deviceId = await phone.call(calls.localSyncDeviceId, { syncVault })
  await desk.call(calls.removeSyncDevice, { syncVault, deviceId })
  assert.deepEqual(await names(), ['Desk'])
  assert.match(await outcome(phone.cloud.begin('Computer')), /AuthError\.sessionExpired/)
  await phone.signIn()
  assert.equal(await outcome(phone.cloud.begin('Computer')), 'SyncError.vaultLocked()')
})

test('the quota counts what lies there, and making room is always allowed', async (t) => {
  const server = await testServer(t, { megabytesEach: 0.002 })
  const { cloud, call, setPin, write } = await device(t, server)
  await setPin()
  const noise = (length: number) => crypto.getRandomValues(new Uint8Array(length))
  const start = await write('ai_images', 'small')
  const full = await cloud.push('ai_images', start, [noise(1500)])
  assert(full !== 'behind')
  assert.equal(await outcome(cloud.push('ai_images', full, [noise(1500)])), 'SyncError.capacityExceeded()')
  const { usedBytes, limitBytes } = await call(calls.syncStorageUsage, { syncVault })
  assert.deepEqual([usedBytes > 1500 && usedBytes < 1700, limitBytes], [true, 2000n])
  // For as long as the new frames and the old ones are both there, those that go count no more.
  const half = await cloud.replace('ai_images', full, [noise(1400)], { knownAt: full.place, isLast: false })
  assert(half !== 'behind')
  const less = await cloud.replace('ai_images', half, [noise(10)], { knownAt: full.place, isLast: true })
  assert(less !== 'behind')
  assert.equal((await cloud.pull('ai_images', undefined)).frames.length, 2)
  assert.equal(await cloud.remove('ai_images', full, [half.place]), 'behind')
  await cloud.remove('ai_images', less, [half.place])
  const usage = JSON.parse(await call(calls.syncDomainUsage, { syncVault }))
  assert(usage.ai_images > 0 && usage.ai_images < 200)
})

test('after a restore all is sent anew, and PINs open only with the key that no copy holds', async (t) => {
  const server = await testServer(t)
  const [first, second] = [await device(t, server), await device(t, server)]
  await first.setPin()
  const old = await first.write('bookmarks', 'old')
  const copy = join(server.folder, 'copy')
  backUp(server.folder, copy)
  const later = await first.cloud.push('bookmarks', old, [bytes('later')])
  assert(later !== 'behind')
  restore(server.folder, copy)
  const after = await first.read('bookmarks', later)
  assert.deepEqual(after.texts, ['old'])
  assert.notEqual(after.readUpTo.generation, later.generation)

  const halfKey = join(server.folder, 'pin.key')
  copyFileSync(halfKey, `${halfKey}.copy`)
  rmSync(halfKey)
  assert.match(await second.unlock(), /has lost its file pin\.key/)
  copyFileSync(`${halfKey}.copy`, halfKey)
  assert.equal(await second.unlock(), 'done')
  assert.deepEqual((await second.read('bookmarks')).texts, ['old'])
})

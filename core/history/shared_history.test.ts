import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MemoryCloud } from '../sync/memory_cloud.ts'
import { withoutNoting } from '../sync/shared_data.ts'
import { syncAll, TestDevice } from '../sync/test_device.ts'
import { clearVisits } from './history.ts'
import { removeRange } from './shared_history.ts'
import { Visits } from './visits.ts'

function threeDevices() {
  const cloud = new MemoryCloud()
  const devices = Array.from({ length: 3 }, () => new TestDevice(cloud))
  return { cloud, devices, device: (at: number) => devices[at] as TestDevice }
}

function visit({ db }: TestDevice, title: string, at: number): number {
  const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
  return db.run(sql, `https://${title}.test/`, title, at).lastInsertRowid
}

const read = ({ db }: TestDevice) =>
  db.all<{ title: string }>('SELECT title FROM visit ORDER BY visited_at_ms').map(({ title }) => title)

const clear = ({ db }: TestDevice, from: number, until: number) =>
  withoutNoting(db, () => removeRange(db, from, until, 'unsent'))

test('a range that one device clears stays clear, also of what arrives later, and the cloud keeps no word of it', async () => {
  const { cloud, devices, device } = threeDevices()
  visit(device(0), 'secret', 10)
  visit(device(0), 'kept', 20)
  await syncAll(devices)
  visit(device(2), 'late', 12)
  const wrong = visit(device(1), 'wrong', 30)
  await device(1).sync()
  clear(device(1), 8, 15)
  device(1).db.run('DELETE FROM visit WHERE id = ?', wrong)
  await syncAll(devices)
  for (const each of devices) assert.deepEqual(read(each), ['kept'])
  const { frames = [] } = cloud.logs.get('history') ?? {}
  const texts = frames.map(({ content }) => Buffer.from(content).toString()).join()
  assert.deepEqual([/kept/.test(texts), /secret|late|wrong/.test(texts)], [true, false])
})

test('on a device whose clock is days off, the last hour is the last hour, and later visits still reach the others', async () => {
  const hour = 3600_000
  for (const aheadMs of [-72 * hour, 72 * hour]) {
    const { cloud, devices, device } = threeDevices()
    cloud.aheadMs = aheadMs
    const now = Date.now() + aheadMs
    for (const hours of [100, 71, 2, 0.5]) visit(device(0), `${hours}`, now - hours * hour)
    // From before this device knew the right time.
    visit(device(1), 'early', Date.now())
    await syncAll(devices)
    const url = 'https://own.test/'
    new Visits().record(device(1).db, { url, title: 'own', navigation: 1, isWaking: false, known: null })
    clearVisits(device(1).db, hour)
    await syncAll(devices)
    visit(device(0), 'later', now + hour / 2)
    await syncAll(devices)
    for (const each of devices)
      assert.deepEqual(
        read(each),
        aheadMs < 0 ? ['100', '71', '2', 'later'] : ['100', 'early', '71', '2', 'later'],
      )
  }
})

test('a visit that moves on with its page takes its old address along, and the cloud is not written anew for it', async () => {
  const { cloud, devices, device } = threeDevices()
  const id = visit(device(0), 'first', 10)
  await syncAll(devices)
  device(0).db.run("UPDATE visit SET title = 'second', visited_at_ms = 11 WHERE id = ?", id)
  await syncAll(devices)
  for (const each of devices) assert.deepEqual(read(each), ['second'])
  assert.equal(cloud.logs.get('history')?.frames.length, 2)
})

test('a long history is written anew at once for a cleared time, and once a day for single visits', async () => {
  const { cloud, devices, device } = threeDevices()
  const long = 'x'.repeat(300_000)
  // More than one request takes.
  for (let at = 1; at <= 35; at++) visit(device(0), `${at} ${long}`, at * 10)
  const read = ({ db }: TestDevice) =>
    db.all<{ at: number }>('SELECT visited_at_ms AS at FROM visit ORDER BY at').map(({ at }) => at / 10)
  const inCloud = () =>
    (cloud.logs.get('history')?.frames ?? []).flatMap(({ content }) =>
      Array.from(
        Buffer.from(content)
          .toString('latin1')
          .matchAll(/"(\d+) x/g),
        ([, at]) => Number(at),
      ),
    )
  const remove = async (at: number) => {
    device(0).db.run('DELETE FROM visit WHERE visited_at_ms = ?', at * 10)
    await device(0).sync()
  }
  await device(0).sync()
  await device(1).sync()
  await remove(1)
  assert.equal(inCloud().includes(1), false)
  await remove(2)
  assert.equal(inCloud().includes(2), true)
  clear(device(0), 30, 50)
  await device(0).sync()
  const left = Array.from({ length: 31 }, (_, index) => index + 5)
  assert.deepEqual(inCloud(), left)
  for (const each of devices) await each.sync()
  for (const each of devices) assert.deepEqual(read(each), left)
})

test('a title that comes after its visit reaches the others, and ranges that touch are one', async () => {
  const { devices, device } = threeDevices()
  const id = visit(device(0), '', 10)
  await syncAll(devices)
  device(0).db.run("UPDATE visit SET title = 'Titled' WHERE id = ?", id)
  clear(device(1), 20, 30)
  clear(device(2), 28, 40)
  visit(device(2), 'after', 41)
  await syncAll(devices)
  for (const each of devices) {
    assert.deepEqual(read(each), ['Titled', 'after'])
    const marks = each.db.all<object>('SELECT from_ms, until_ms FROM visit_removal')
    assert.deepEqual(
      marks.map((mark) => ({ ...mark })),
      [{ from_ms: 20, until_ms: 40 }],
    )
  }
})

test('a file of this computer is in no other history', async () => {
  const { cloud, devices, device } = threeDevices()
  const url = 'file:///home/ann/Manuscript.pdf'
  const page = { url, title: 'Manuscript', navigation: 1, isWaking: false, known: null }
  const id = new Visits().record(device(0).db, page)
  visit(device(0), 'web', 10)
  await syncAll(devices)
  new Visits().retitle(device(0).db, id, { url, title: 'Manuscript, third draft' })
  await syncAll(devices)
  assert.deepEqual(devices.map(read), [['web', 'Manuscript, third draft'], ['web'], ['web']])
  assert.equal(cloud.logs.get('history')?.frames.length, 1)
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Database } from '../../core/runtime/database.ts'
import { type Asker, Limits } from './limits.ts'
import { accountTables, knownDevices } from './tables.ts'

const email = 'ann@example.com'
const from = (name: string, deviceId?: number): Asker => ({
  email,
  caller: { name, isHere: false },
  deviceId,
})

test('whoever guesses is stopped, the owner of the address is not', () => {
  const db = new Database(':memory:')
  db.execute(accountTables)
  db.execute(knownDevices)
  const limits = new Limits(db)
  const guesses = (asker: Asker, times: number) =>
    Array.from({ length: times }, () => limits.allow('password', asker)).filter(Boolean).length

  assert.equal(guesses(from('1.1.1.1'), 20), 10)
  assert.equal(guesses(from('2.2.2.2'), 1), 1, 'from elsewhere the right one still signs in')
  for (let caller = 0; caller < 20; caller++) guesses(from(`3.3.3.${caller}`), 10)
  assert.equal(guesses(from('4.4.4.4'), 1), 0, 'many callers together have a limit too')
  assert.equal(guesses(from('1.1.1.1', 7), 20), 10, 'a device that was signed in has its own')
})

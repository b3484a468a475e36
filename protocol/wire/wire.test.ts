import assert from 'node:assert/strict'
import { test } from 'node:test'
import { AuthError, ClientSchemaMigrationError, SyncError } from '../errors.ts'
import { CommonErrorKind } from '../faults.ts'
import { BrowserSiteSettingsChange } from '../preferences.ts'
import { initializeRuntime } from '../runtime.ts'
import {
  ByteReader,
  bool,
  bytes,
  dateTime,
  decodeReply,
  EndOfStream,
  encodeArguments,
  encode as encodeBytes,
  enumeration,
  errorReply,
  Handle,
  handle,
  int64,
  list,
  movedHandle,
  nothing,
  optional,
  PanicError,
  printedRecord,
  record,
  secretText,
  type Type,
  text,
  uint64,
  uuid,
} from './wire.ts'

const encode = <T>(type: Type<T>, value: T): string => encodeBytes(type, value).toHex()

const decode = <T>(type: Type<T>, hex: string): T => type.read(new ByteReader(Uint8Array.fromHex(hex)))

const layouts: [string, Type<never>, unknown, string][] = [
  ['an empty text', text, '', '00000000'],
  ['a text in UTF-8', text, '试', '03000000e8af95'],
  ['an absent value', optional(text), undefined, '00'],
  ['a present empty text', optional(text), '', '0100000000'],
  ['a negative number', int64, -1, 'ffffffffffffffff'],
  ['the largest number', uint64, 2n ** 64n - 1n, 'ffffffffffffffff'],
  ['an instant', dateTime, new Date(1), 'e803000000000000'],
  ['a UUID', uuid, '00010203-0405-0607-0809-0a0b0c0d0e0f', '10000000000102030405060708090a0b0c0d0e0f'],
  ['a list', list(bool), [true, false], '020000000100'],
  [
    'a variant with fields',
    CommonErrorKind,
    CommonErrorKind.of.serviceInitialization({ service: 'sync', reason: 'x' }),
    '060000000400000073796e630100000078',
  ],
  [
    'a change that clears a setting',
    BrowserSiteSettingsChange,
    BrowserSiteSettingsChange.of.desktop({ enabled: undefined }),
    '0000000000',
  ],
  [
    'a change of a permission',
    BrowserSiteSettingsChange,
    BrowserSiteSettingsChange.of.location({ permission: 'block' }),
    '0300000002000000',
  ],
] as never
test('values travel in the layout that both sides know', () => {
  for (const [name, type, value, hex] of layouts) {
    assert.equal(encode(type, value as never), hex, name)
    assert.deepEqual(decode(type, hex), value, name)
  }
})

test('the arguments of a call follow each other in the order declared', () => {
  const runtime = new Handle('NativeRuntime', 0x7a10n)
  const userUuid = '00000000-0000-0000-0000-000000000001'
  const encoded = encodeArguments(initializeRuntime, { runtime, dbPath: '/d/v.sqlite', userUuid })
  assert.equal(encoded.length, 63)
  assert.equal(encoded.toHex().slice(0, 46), '107a0000000000000b0000002f642f762e73716c697465')
})

const unreadable: [string, Type<unknown>, string][] = [
  ['a message that ends early', text, '0500000061'],
  ['bytes that are no UTF-8', text, '01000000ff'],
  ['a variant from a newer version', CommonErrorKind, '07000000'],
  ['a member that is not there', enumeration('Two', ['one', 'two']), '02000000'],
  ['a UUID cut off', uuid, '0200000000ff'],
  ['a negative length', bytes, 'ffffffff'],
] as never
test('whatever can not be read fails whole', () => {
  for (const [name, type, hex] of unreadable) assert.throws(() => decode(type, hex), Error, name)
})

test('values compare by content; a record read twice is news only for its lists', () => {
  const names = ['a']
  const plain = record('Plain', { names: list(text), count: int64 })
  const printed = printedRecord('Printed', { names: list(text) })
  assert.ok(plain.equal({ names, count: 1 }, { names, count: 1 }))
  assert.ok(!plain.equal({ names, count: 1 }, { names: ['a'], count: 1 }))
  assert.ok(printed.equal({ names }, { names: ['a'] }))
  assert.ok(SyncError.equal(SyncError.of.vaultLocked(), SyncError.of.vaultLocked()))
  assert.ok(!SyncError.equal(SyncError.of.vaultLocked(), SyncError.of.capacityExceeded()))
})

test('printed forms name the variant and its fields, and never a secret', () => {
  const absent = ClientSchemaMigrationError.of.execute({ version: undefined, message: 'no' })
  assert.equal(
    ClientSchemaMigrationError.print(absent),
    'ClientSchemaMigrationError.execute(version: null, message: no)',
  )
  const nested = SyncError.of.auth({ field0: AuthError.of.sessionExpired() })
  assert.equal(SyncError.print(nested), 'SyncError.auth(field0: AuthError.sessionExpired())')
  const login = printedRecord('Login', { email: text, password: optional(secretText) })
  assert.equal(login.print({ email: 'a@b', password: 'hunter2' }), 'Login(email: a@b, password: ***)')
})

test('a handle that was given away or let go is refused as an argument', () => {
  const gone: unknown[] = []
  const lent = new Handle('Tab', 5n)
  lent.onGone((...how) => gone.push(how))
  encode(handle('Tab'), lent)
  encode(movedHandle('Tab'), lent)
  assert.throws(() => encode(handle('Tab'), lent), /TabHandle was used after it had been disposed/)
  const held = new Handle('Tab', 6n)
  held.onGone((...how) => gone.push(how))
  held.dispose()
  held.dispose()
  assert.deepEqual(gone, [
    [5n, true],
    [6n, false],
  ])
})

test('a reply is a value, a declared failure, a panic or the end of a stream', () => {
  const reply = (hex: string) => decodeReply(Uint8Array.fromHex(hex), { gives: nothing, fails: SyncError })
  assert.equal(reply('00'), undefined)
  assert.throws(() => reply('0102000000'), { value: SyncError.of.vaultLocked() })
  assert.throws(() => reply('02'), EndOfStream)
  assert.throws(
    () => reply('03020000006e6f'),
    (error) => error instanceof PanicError && error.message === 'no',
  )
  assert.throws(() => reply('05'), /Unsupported message \(action=5\)/)
  const undeclared = errorReply(SyncError, SyncError.of.vaultLocked())
  assert.throws(() => decodeReply(undeclared, { gives: nothing }), /0102000000/)
})

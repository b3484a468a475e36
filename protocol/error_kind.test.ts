import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'
import { errorKind } from './error_kind.ts'
import { ClientSchemaMigrationError, InitError } from './errors.ts'
import { CommonErrorKind, type NativeFault } from './faults.ts'
import { OperationError } from './wire/wire.ts'

function thrownBy(action: () => unknown): unknown {
  try {
    return action()
  } catch (error) {
    return error
  }
}

test('an error is told by its kind and numbers, never by what it quotes', () => {
  const fault = { errorCode: 11, reason: 'Ann' } as NativeFault
  const sql = InitError.of.common({
    field0: { kind: CommonErrorKind.of.sql({ field0: 'near "Ann"' }), fault },
  })
  const tooNew = ClientSchemaMigrationError.of.versionTooNew({ version: 9, latestVersion: 3 })
  const migration = InitError.of.storageMigration({ field0: tooNew })
  const cases: [error: unknown, kind: string | undefined][] = [
    [thrownBy(() => JSON.parse('Ann')), 'SyntaxError'],
    [thrownBy(() => readFileSync('/Ann')), 'Error ENOENT'],
    [sql, 'InitError.common CommonErrorKind.sql 11'],
    [
      new OperationError(InitError, migration),
      'InitError.storageMigration ClientSchemaMigrationError.versionTooNew',
    ],
    [Object.assign(new Error(), { name: 'Ann was here' }), undefined],
    ['Ann', undefined],
    [{ name: 'Ann' }, undefined],
  ]
  for (const [error, kind] of cases) assert.equal(errorKind(error), kind)
})

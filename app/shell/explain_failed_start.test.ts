import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ClientSchemaMigrationError, InitError } from '../../protocol/errors.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { testFault } from '../../tests/test_fault.ts'
import { CoreEndedError } from '../core_bridge/runtime/core_link.ts'
import { explainFailedStart } from './explain_failed_start.ts'

const failedWith = (errorCode: number) => {
  const message = 'database or disk is full'
  return InitError.of.database({ message, fault: { ...testFault(message), errorCode } })
}
const failedMigration = ClientSchemaMigrationError.of.execute({ version: 3, message: 'no such table' })

test('a start that fails gives its reason in the language in use alone', () => {
  const errors = [
    ...[5, 10, 11, 13, 14, 26, 5898, -28].map((code) => new OperationError(InitError, failedWith(code))),
    new OperationError(InitError, InitError.of.storageMigration({ field0: failedMigration })),
    new CoreEndedError('the core has stopped'),
  ]
  const reasons = errors.map((error) => explainFailedStart(error).message)
  assert.deepEqual(
    reasons.filter((reason) => /[a-z]/i.test(reason)),
    [],
  )
  assert.equal(reasons[3], '磁盘空间不足。')
  assert.deepEqual(
    errors.map((error) => explainFailedStart(error).isDataWhole ?? false),
    errors.map((error) => error instanceof CoreEndedError),
  )
})

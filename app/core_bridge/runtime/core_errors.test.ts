import assert from 'node:assert/strict'
import { test } from 'node:test'
import { AuthError, BrowserError, SyncError } from '../../../protocol/errors.ts'
import { CommonErrorKind, CoreFault } from '../../../protocol/faults.ts'
import { OperationError } from '../../../protocol/wire/wire.ts'
import { testFault } from '../../../tests/test_fault.ts'
import { coreErrorOf } from './core_errors.ts'

const fault = testFault()
const coreFault: CoreFault = { kind: CommonErrorKind.of.network({ field0: 'offline' }), fault }
const common = AuthError.of.common({ field0: coreFault })

const cases: [name: string, error: unknown, found: CoreFault | undefined][] = [
  ['a fault itself', coreFault, coreFault],
  ['a call that fails with a fault', new OperationError(CoreFault, coreFault), coreFault],
  ['a common variant', new OperationError(AuthError, common), coreFault],
  [
    'an account error inside another union',
    new OperationError(SyncError, SyncError.of.auth({ field0: common })),
    coreFault,
  ],
  [
    'an account error without a fault',
    SyncError.of.auth({ field0: AuthError.of.sessionExpired() }),
    undefined,
  ],
  ['details without a kind', BrowserError.of.notFound({ entity: 'tab', id: '1', fault }), undefined],
  ['an error of our own', new Error('x'), undefined],
  ['no error', undefined, undefined],
]

for (const [name, error, found] of cases) {
  test(`the core fault in ${name}`, () => assert.equal(coreErrorOf(error), found))
}

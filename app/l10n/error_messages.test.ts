import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import {
  AgentConfigError,
  AgentThreadError,
  AuthError,
  BookmarkError,
  BrowserError,
  type CoreError,
  DownloadError,
  FaviconError,
  FeatureGuideError,
  HistoryError,
  InitError,
  LearningError,
  OmniboxError,
  PluginError,
  PreferenceError,
  SyncError,
} from '../../protocol/errors.ts'
import { CommonErrorKind, CoreFault } from '../../protocol/faults.ts'
import { noKeyHere } from '../../protocol/provider_address.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { testFault } from '../../tests/test_fault.ts'
import { CoreEndedError } from '../core_bridge/runtime/core_link.ts'
import { FormatError } from '../platform/format_error.ts'
import { StateError } from '../platform/state_error.ts'
import { describeErrorForUser } from './error_messages.ts'
import { setAppLocale } from './l10n.ts'

before(() => setAppLocale('en'))

const fault = testFault()
const why = { field0: ' why ' }

function describesEach(title: string, cases: readonly [error: unknown, message: string][]): void {
  test(title, () => {
    assert.deepEqual(
      cases.map(([error]) => describeErrorForUser(error)),
      cases.map(([, message]) => message),
    )
  })
}

const faults: [kind: CommonErrorKind, message: string][] = [
  [CommonErrorKind.of.coreNotInitialized(), 'The app is not ready. Reopen it.'],
  [CommonErrorKind.of.storage(why), 'Could not read or save data on this device. Try again. why'],
  [CommonErrorKind.of.sql(why), 'Could not read or save data on this device. Try again. why'],
  [CommonErrorKind.of.serde(why), 'Could not read the data. Try again. why'],
  [
    CommonErrorKind.of.network({ field0: '  ' }),
    'Network connection failed. Please check your internet connection.',
  ],
  [CommonErrorKind.of.internal(why), 'The action could not be completed. Try again. why'],
  [
    CommonErrorKind.of.serviceInitialization({ service: 'sync', reason: 'no key' }),
    'The action could not be completed. Try again. sync: no key',
  ],
]

describesEach(
  'a fault of the core is described by its kind',
  faults.map(([kind, message]) => [{ kind, fault }, message]),
)

describesEach(
  'a fault decides the text, whatever error carries it',
  faults.flatMap(([kind, message]): [unknown, string][] => {
    const common = AuthError.of.common({ field0: { kind, fault } })
    return [
      [new OperationError(CoreFault, { kind, fault }), message],
      [new OperationError(AuthError, common), message],
      [SyncError.of.auth({ field0: common }), message],
    ]
  }),
)

describesEach('cloud sync', [
  [
    SyncError.of.upgradeRequired({ domain: 'tabs', remoteVersion: 3, supportedVersion: 2 }),
    'Cloud data was written by a newer client. Update the app before syncing.',
  ],
  [SyncError.of.protocol(why), 'Could not read cloud sync data. Try again. why'],
  [SyncError.of.invalidPin(why), 'The sync PIN is incorrect. Enter it again.'],
  [SyncError.of.vaultLocked(), 'Enter your sync PIN to continue syncing'],
  [SyncError.of.vaultNotConfigured(), 'Set your sync PIN first'],
  [
    SyncError.of.capacityExceeded(),
    'Cloud sync storage is full. Reduce synced content or upgrade storage, then retry.',
  ],
  [SyncError.of.auth({ field0: AuthError.of.sessionExpired() }), 'Session expired. Please sign in again.'],
])

describesEach('data of the browser and its start', [
  [PreferenceError.of.invalidValue(why), 'This setting is invalid. Check it and try again. why'],
  [PluginError.of.config(why), 'Plugin configuration error: why'],
  [LearningError.of.scannedPdf({ field0: '' }), 'PDF has no selectable text'],
  [OmniboxError.of.source(why), 'Search suggestion source failed: why'],
  [InitError.of.service(why), 'Could not start the required service. Try again. why'],
  [InitError.of.database({ message: 'locked', fault }), 'Could not open local data. Try again. locked'],
  [HistoryError.of.invalidTimeRange(why), 'Invalid history time range: why'],
  [FaviconError.of.conversion(why), 'Failed to convert site icon: why'],
  [DownloadError.of.failed(why), 'Download failed: why'],
  [BookmarkError.of.duplicate(why), 'Bookmark already exists: why'],
  [BookmarkError.of.notFound({ field0: '923fc4e6-b911-44d0-af53-c39ebb84a66f' }), 'Bookmark not found'],
  [BrowserError.of.invalidId(why), 'The tab or window for this action could not be found: why'],
  [BrowserError.of.notFound({ entity: 'tab', id: ' 7', fault }), 'tab not found:  7'],
])

const thread = AgentThreadError.of
const rateLimited = thread.executionFailed({ failure: { code: 'modelRateLimited', message: ' 429 ' } })

describesEach('the assistant', [
  [rateLimited, 'Too many model requests. Please try again later. 429'],
  [
    thread.executionFailed({ failure: { code: 'modelAuthentication', message: noKeyHere } }),
    'This computer has no API key for the model service. Keys stay on the computer where they were typed: enter it here too.',
  ],
  [thread.runtime(why), 'The assistant cannot run right now. Please try again. why'],
  [thread.storage({ operation: 'append' }), 'Could not save the conversation. Please try again. append'],
  [
    thread.leaseConflict({ activeExecutionId: 'x' }),
    'This conversation is already processing another message. Please wait.',
  ],
  [thread.cancelled(), 'Reply cancelled'],
  [thread.notFound(why), 'Conversation not found: why'],
  [AgentConfigError.of.duplicate(why), 'Configuration already exists: why'],
])

test('without details, a failed run gives its text alone', () => {
  const short = (error: CoreError) => describeErrorForUser(error, { includeDetail: false })
  assert.equal(short(rateLimited), 'Too many model requests. Please try again later.')
  assert.equal(short(thread.runtime(why)), 'The assistant cannot run right now. Please try again.')
  assert.equal(short(thread.notFound(why)), 'Conversation not found: why')
})

test('a refused password reads so only during a password sign-in, and only outside of other errors', () => {
  const refused = AuthError.of.unauthorized({ field0: 'refused' })
  const describe = (error: CoreError) => describeErrorForUser(error, { authFlow: 'passwordLogin' })
  assert.equal(describe(refused), 'The email or password is incorrect. Please try again.')
  assert.equal(describe(thread.auth({ field0: refused })), 'Sign-in expired. Please sign in again.')
  assert.equal(describeErrorForUser(refused), 'Sign-in expired. Please sign in again.')
})

describesEach('errors that the core did not declare', [
  [new CoreEndedError('exit code 134'), 'The action could not be completed. Try again.'],
  [new StateError('AI is disabled.'), 'AI is disabled.'],
  [new FormatError('no header'), 'Data format error: no header'],
  [new SyntaxError('Unexpected end of JSON input'), 'Data format error: Unexpected end of JSON input'],
  [new URIError('URI malformed'), 'Data format error: URI malformed'],
  [new Error(' it broke '), 'Operation failed: it broke'],
  [new Error(), 'Operation failed'],
  ['it broke', 'Operation failed: it broke'],
  [' ', 'Operation failed'],
  [undefined, 'Operation failed'],
])

const challenge = AuthError.of.challenge({ field0: 'code' })

describesEach('a variant without a text of its own shows its printed form', [
  [
    new OperationError(FeatureGuideError, FeatureGuideError.of.invalidInput({ field0: 'x' })),
    'Operation failed: FeatureGuideError.invalidInput(field0: x)',
  ],
  [
    SyncError.of.auth({ field0: challenge }),
    'Operation failed: AuthError.challenge(field0: code, field1: null)',
  ],
])

test('the next message follows a switch of the language', async (t) => {
  t.after(() => setAppLocale('en'))
  await setAppLocale('zh')
  assert.deepEqual(
    [
      SyncError.of.vaultLocked(),
      BrowserError.of.notFound({ entity: 'tab', id: '7', fault }),
      new FormatError('x'),
      'x',
    ].map((error) => describeErrorForUser(error)),
    ['请输入同步密码，继续同步', 'tab 不存在：7', '数据格式错误：x', '操作失败：x'],
  )
})

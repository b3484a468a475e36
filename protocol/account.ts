/**
 * The account, for screens. In the window `accountSession` (`app/account/account_session.ts`) calls all of this, one step
 * at a time, and `accountProvider` holds what a screen shows: who is signed in, the flow under way, whether to wait.
 *
 * A person signs in, or changes something, in a flow: `startFlow(type)`, then show the `phase` of `pendingFlow` and send
 * what was typed with `submitFlowInput(AccountFlowInput.of.submitEmail({ email }))` and the like. While the phase is
 * `processing`, call `resumeFlow` each second or two. A step that fails throws, for `describeErrorForUser`, and the flow
 * then stands where it really is. When `session` appears, the person is signed in; after a new password, a new address
 * or a deletion nobody is, and the flow stays as `completed` until `clearCompletedFlow`.
 *
 * Without an address of a service every flow fails. `accountCalls.service()` says whether there is one and whether codes
 * come by mail, and `accountCalls.useService(address)` tries an address and keeps it. Whoever builds the sign-in page
 * hands it to `handleSessionExpiry`, with `askToSignInAgain`.
 */
import { AuthError } from './errors.ts'
import {
  bool,
  dateTime,
  enumeration,
  exactInt64,
  handle,
  int16,
  int32,
  int64,
  list,
  movedHandle,
  newHandle,
  operation,
  optional,
  record,
  secretText,
  text,
  uint64,
  union,
  uuid,
  type ValueOf,
} from './wire/wire.ts'

export const AccountFlowType = enumeration('AccountFlowKind', [
  'passwordLogin',
  'register',
  'emailLogin',
  'accountUpgrade',
  'externalBinding',
  'changePassword',
  'recoverPassword',
  'changeEmail',
  'deleteAccount',
])
export type AccountFlowType = ValueOf<typeof AccountFlowType>

export const AccountFlowPhase = enumeration('AccountFlowStage', [
  'email',
  'code',
  'processing',
  'emailConflict',
  'completed',
  'cancelled',
  'expired',
  'newEmail',
  'newPassword',
  'confirmDeletion',
])
export type AccountFlowPhase = ValueOf<typeof AccountFlowPhase>

export const AccountEntryFlowType = enumeration('AccountFlowStart', [
  'emailLogin',
  'passwordLogin',
  'recoverPassword',
  'register',
])
export type AccountEntryFlowType = ValueOf<typeof AccountEntryFlowType>

export const AccountSecurityFlowType = enumeration('AccountSecurityAction', [
  'changePassword',
  'changeEmail',
  'deleteAccount',
])
export type AccountSecurityFlowType = ValueOf<typeof AccountSecurityFlowType>

const ExternalBindingHint = enumeration('AccountExternalGuidance', ['useEmailOfPhoneOwner'])

const AvatarImageVariant = enumeration('FileVariant', ['original', 'thumbnail'])
export const Avatar = union('Avatar', {
  builtin: { avatarId: int16 },
  file: {
    fileId: uuid,
    referenceId: uuid,
    referenceRevision: int64,
    generation: int32,
    variant: AvatarImageVariant,
  },
})

export const AccountProfile = record('AccountProfile', {
  accountId: int64,
  /** The name on the pass card: what stands before the @ of the address. */
  primaryText: secretText,
  email: optional(secretText),
  accountCode: int16,
  avatar: optional(Avatar),
})
export type AccountProfile = ValueOf<typeof AccountProfile>

/** The session's secret itself never leaves the core. */
export const AccountSessionInfo = record('AccountSessionInfo', {
  credentialRef: text,
  /** The address of the service that the account is with. */
  service: text,
  signedInAt: text,
})

export const AccountAuth = record('AccountAuth', { session: AccountSessionInfo, profile: AccountProfile })
export type AccountAuth = ValueOf<typeof AccountAuth>

export const AccountFlowRef = record('AccountFlowRef', { flowId: uuid, token: secretText })
export type AccountFlowRef = ValueOf<typeof AccountFlowRef>

export const AccountFlowSnapshot = record('AccountFlowSnapshot', {
  type: AccountFlowType,
  ref: AccountFlowRef,
  revision: uint64,
  phase: AccountFlowPhase,
  /** The address that the code went to. */
  codeStepText: optional(secretText),
  emailFixed: bool,
  hint: optional(ExternalBindingHint),
  resendAvailableAt: optional(text),
  expiresAt: text,
  auth: optional(AccountAuth),
})
export type AccountFlowSnapshot = ValueOf<typeof AccountFlowSnapshot>

export const AccountFlowInput = union('AccountFlowInput', {
  submitEmail: { email: secretText },
  submitCode: { code: secretText },
  resendCode: {},
  /** Back, to enter another address. */
  changeEmail: {},
  cancel: {},
  submitPassword: { password: secretText },
  confirmDeletion: {},
})
export type AccountFlowInput = ValueOf<typeof AccountFlowInput>

export const ClientAccountState = union('ClientAccountState', {
  signedOut: {},
  authenticated: { auth: AccountAuth },
  pending: { flow: AccountFlowSnapshot },
})
export type ClientAccountState = ValueOf<typeof ClientAccountState>

const session = handle('AccountSession')
const flowSession = handle('AccountFlowSession')
const fails = AuthError

export const createAccountFlowSession = operation(5, 'createAccountFlowSession', {
  gives: newHandle('AccountFlowSession'),
})
export const restoreAccountFlow = operation(8, 'restoreAccountFlow', {
  takes: { session: flowSession },
  gives: ClientAccountState,
  fails,
})
export const resumeAccountFlow = operation(9, 'resumeAccountFlow', {
  takes: { session: flowSession, ref: AccountFlowRef },
  gives: AccountFlowSnapshot,
  fails,
})
export const startAccountFlow = operation(12, 'startAccountFlow', {
  takes: { session: flowSession, type: AccountEntryFlowType },
  gives: AccountFlowSnapshot,
  fails,
})
export const startAccountSecurityFlow = operation(13, 'startAccountFlow', {
  takes: { session: flowSession, type: AccountSecurityFlowType },
  gives: AccountFlowSnapshot,
  fails,
})
export const submitAccountFlow = operation(14, 'submitAccountFlow', {
  takes: {
    session: flowSession,
    ref: AccountFlowRef,
    revision: uint64,
    requestId: uuid,
    input: AccountFlowInput,
  },
  gives: AccountFlowSnapshot,
  fails,
})

export const ExternalIdentity = record('ExternalIdentity', {
  id: exactInt64,
  providerKey: text,
  /** What the provider calls the person. */
  subject: secretText,
  linkedAt: dateTime,
  usedAt: optional(dateTime),
})
export type ExternalIdentity = ValueOf<typeof ExternalIdentity>

export const ExternalAuthCatalogEntry = record('ExternalAuthCatalogEntry', {
  providerKey: text,
  platforms: list(text),
  sortOrder: int32,
})
export type ExternalAuthCatalogEntry = ValueOf<typeof ExternalAuthCatalogEntry>

const AppleChallengeIntent = enumeration('AppleChallengeIntent', ['login', 'associate'])
const AppleAuthChallenge = record('AppleAuthChallenge', {
  state: secretText,
  nonce: secretText,
  intent: AppleChallengeIntent,
  expiresAt: dateTime,
})

export const createAccountSession = operation(31, 'createAccountSession', {
  gives: newHandle('AccountSession'),
})
export const logoutAccount = operation(30, 'logoutAccount', { takes: { session }, fails })
export const externalIdentities = operation(28, 'externalIdentities', {
  takes: { session },
  gives: list(ExternalIdentity),
  fails,
})
export const removeExternalIdentity = operation(37, 'removeExternalIdentity', {
  takes: { session, id: exactInt64 },
  fails,
})
export const externalAuthCatalog = operation(27, 'externalAuthCatalog', {
  takes: { session },
  gives: list(ExternalAuthCatalogEntry),
  fails,
})
const appleChallenge = { takes: { session }, gives: AppleAuthChallenge, fails }
export const appleAssociateChallenge = operation(19, 'appleAuthChallenge', appleChallenge)
export const appleLoginChallenge = operation(20, 'appleAuthChallenge', appleChallenge)

export const createWechatAuthorizationCode = operation(402, 'wechatAuthorizationCode.new', {
  takes: { code: secretText },
  gives: newHandle('WechatAuthorizationCode'),
  fails,
})
export const createHuaweiAuthorizationCode = operation(317, 'huaweiAuthorizationCode.new', {
  takes: { code: secretText },
  gives: newHandle('HuaweiAuthorizationCode'),
  fails,
})
export const authenticateHuawei = operation(3, 'authenticateExternal', {
  takes: { session, code: movedHandle('HuaweiAuthorizationCode'), associate: bool },
  gives: ClientAccountState,
  fails,
})
export const authenticateWechat = operation(4, 'authenticateExternal', {
  takes: { session, code: movedHandle('WechatAuthorizationCode'), associate: bool },
  gives: ClientAccountState,
  fails,
})

export const AccountService = record('AccountService', {
  /** None: there are no accounts until somebody gives one. */
  address: optional(text),
  /** It sends no mail: whoever runs it reads the codes in its terminal. */
  showsCodesInTerminal: bool,
})
export type AccountService = ValueOf<typeof AccountService>

/** Whoever asks has given up an address that `useAccountService` is still trying. */
export const getAccountService = operation(1200, 'getAccountService', { gives: AccountService, fails })
/**
 * Nothing is kept unless an account service answers there. An address that is none, or that is neither `https` nor on
 * this computer, fails with status 400, one where something else answers with 404. Where nobody answers, the failure is
 * a `common` one of the kind `network`. Another service than before signs out.
 */
export const useAccountService = operation(1201, 'useAccountService', {
  takes: { address: text },
  gives: AccountService,
  fails,
})

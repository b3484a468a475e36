import {
  type AccountFlowInput,
  type AccountFlowSnapshot,
  type AccountFlowType,
  AccountSecurityFlowType,
  authenticateHuawei,
  authenticateWechat,
  createHuaweiAuthorizationCode,
  createWechatAuthorizationCode,
  externalAuthCatalog,
  externalIdentities,
  getAccountService,
  logoutAccount,
  removeExternalIdentity,
  restoreAccountFlow,
  resumeAccountFlow,
  startAccountFlow,
  startAccountSecurityFlow,
  submitAccountFlow,
  useAccountService,
} from '../../protocol/account.ts'
import { type AnyOperation, Handle } from '../../protocol/wire/wire.ts'
import { callCore } from '../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../core_bridge/runtime/native_core_service.ts'
import { requireNonBlank, StateError } from '../platform/misuse.ts'
import { authFlowDiagnostics } from './diagnostics/auth_flow_diagnostics.ts'

interface ExternalCredential {
  readonly provider: 'wechat' | 'huawei'
  readonly code: string
}

/** Nothing is kept in them between two calls. */
const session = Handle.standing('AccountSession')
const flowSession = Handle.standing('AccountFlowSession')

function run<T>({ name }: AnyOperation, call: () => Promise<T>): Promise<T> {
  return nativeCoreService.runOperation(name, call)
}

/** What the core does for the account. */
export const accountCalls = {
  restore: () => run(restoreAccountFlow, () => callCore(restoreAccountFlow, { session: flowSession })),

  async start(type: AccountFlowType): Promise<AccountFlowSnapshot> {
    if (type === 'accountUpgrade' || type === 'externalBinding')
      throw new StateError('Account action cannot be started by the client')
    return run(startAccountFlow, () =>
      isSecurityType(type)
        ? callCore(startAccountSecurityFlow, { session: flowSession, type })
        : callCore(startAccountFlow, { session: flowSession, type }),
    )
  },

  submit({ ref, revision }: AccountFlowSnapshot, input: AccountFlowInput) {
    const requestId = crypto.randomUUID()
    const submission = { session: flowSession, ref, revision, requestId, input }
    return run(submitAccountFlow, () => callCore(submitAccountFlow, submission))
  },

  resume: ({ ref }: AccountFlowSnapshot) =>
    run(resumeAccountFlow, () => callCore(resumeAccountFlow, { session: flowSession, ref })),

  logout: () => run(logoutAccount, () => callCore(logoutAccount, { session })),
  identities: () => run(externalIdentities, () => callCore(externalIdentities, { session })),
  removeIdentity: (id: bigint) =>
    run(removeExternalIdentity, () => callCore(removeExternalIdentity, { session, id })),

  catalog: () => run(externalAuthCatalog, () => callCore(externalAuthCatalog, { session })),

  /** Hands over what a provider has said; the core can use it once. */
  authenticateExternal({ provider, code }: ExternalCredential, intent: 'login' | 'associate') {
    const given = { code: requireNonBlank(code, 'authorizationCode') }
    const associate = intent === 'associate'
    const authenticate = async () =>
      provider === 'wechat'
        ? callCore(authenticateWechat, {
            ...{ session, associate },
            code: await run(createWechatAuthorizationCode, () =>
              callCore(createWechatAuthorizationCode, given),
            ),
          })
        : callCore(authenticateHuawei, {
            ...{ session, associate },
            code: await run(createHuaweiAuthorizationCode, () =>
              callCore(createHuaweiAuthorizationCode, given),
            ),
          })
    return authFlowDiagnostics.followRequest(
      associate ? 'external_associate' : 'external_login',
      () => run(authenticateWechat, authenticate),
      ({ tag }) => (tag === 'pending' ? 'association_required' : 'succeeded'),
    )
  },

  service: () => run(getAccountService, () => callCore(getAccountService)),
  chooseService: (address: string) => run(useAccountService, () => callCore(useAccountService, { address })),
}
export type AccountCalls = typeof accountCalls

/** Whether it changes the account that is signed in. */
export function isSecurityType(type: AccountFlowType): type is AccountSecurityFlowType {
  return (AccountSecurityFlowType.members as readonly string[]).includes(type)
}

/** Whoever has completed one signs in anew. */
export function isAccountAction(type: AccountFlowType): boolean {
  return isSecurityType(type) || type === 'recoverPassword'
}

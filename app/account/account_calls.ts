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
import { Handle } from '../../protocol/wire/wire.ts'
import { callCore } from '../core_bridge/runtime/call_core.ts'
import { requireNonBlank } from '../platform/misuse.ts'
import { StateError } from '../platform/state_error.ts'
import { authFlowDiagnostics } from './diagnostics/auth_flow_diagnostics.ts'

interface ExternalCredential {
  readonly provider: 'wechat' | 'huawei'
  readonly code: string
}

/** Nothing is kept in them between two calls. */
const session = Handle.standing('AccountSession')
const flowSession = Handle.standing('AccountFlowSession')

/** What the core does for the account. */
export const accountCalls = {
  restore: () => callCore(restoreAccountFlow, { session: flowSession }),

  async start(type: AccountFlowType): Promise<AccountFlowSnapshot> {
    if (type === 'accountUpgrade' || type === 'externalBinding')
      throw new StateError('Account action cannot be started by the client')
    return isSecurityType(type)
      ? callCore(startAccountSecurityFlow, { session: flowSession, type })
      : callCore(startAccountFlow, { session: flowSession, type })
  },

  submit({ ref, revision }: AccountFlowSnapshot, input: AccountFlowInput) {
    const requestId = crypto.randomUUID()
    const submission = { session: flowSession, ref, revision, requestId, input }
    return callCore(submitAccountFlow, submission)
  },

  resume: ({ ref }: AccountFlowSnapshot) => callCore(resumeAccountFlow, { session: flowSession, ref }),

  logout: () => callCore(logoutAccount, { session }),
  identities: () => callCore(externalIdentities, { session }),
  removeIdentity: (id: bigint) => callCore(removeExternalIdentity, { session, id }),

  catalog: () => callCore(externalAuthCatalog, { session }),

  /** Hands over what a provider has said; the core can use it once. */
  authenticateExternal({ provider, code }: ExternalCredential, intent: 'login' | 'associate') {
    const given = { code: requireNonBlank(code, 'authorizationCode') }
    const associate = intent === 'associate'
    const authenticate = async () =>
      provider === 'wechat'
        ? callCore(authenticateWechat, {
            ...{ session, associate },
            code: await callCore(createWechatAuthorizationCode, given),
          })
        : callCore(authenticateHuawei, {
            ...{ session, associate },
            code: await callCore(createHuaweiAuthorizationCode, given),
          })
    return authFlowDiagnostics.followRequest(
      associate ? 'external_associate' : 'external_login',
      authenticate,
      ({ tag }) => (tag === 'pending' ? 'association_required' : 'succeeded'),
    )
  },

  service: () => callCore(getAccountService, {}),
  chooseService: (address: string) => callCore(useAccountService, { address }),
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

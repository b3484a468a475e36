import * as calls from '../../protocol/account.ts'
import { readCatalog, readIdentities, unlinkIdentity } from '../../protocol/account_service.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import type { Core } from '../runtime/core.ts'
import { AccountFlow } from './account_flow.ts'
import { AccountSession } from './account_session.ts'
import { refuse } from './refusals.ts'

export interface Account {
  readonly session: AccountSession
  readonly flow: AccountFlow
}

/** Sign-in, the account and what is linked to it. */
export function answerAccount(core: Core): Account {
  const { answer, objects } = core
  const session = new AccountSession(core)
  const flow = new AccountFlow(session)

  answer(calls.createAccountFlowSession, () => Handle.standing('AccountFlowSession'))
  answer(calls.restoreAccountFlow, () => flow.restore())
  answer(calls.startAccountFlow, ({ type }) => flow.start(type))
  answer(calls.startAccountSecurityFlow, ({ type }) => flow.start(type))
  answer(calls.submitAccountFlow, (submission) => flow.submit(submission))
  answer(calls.resumeAccountFlow, ({ ref }) => flow.resume(ref))

  answer(calls.createAccountSession, () => Handle.standing('AccountSession'))
  answer(calls.logoutAccount, () => session.signOut())
  answer(calls.externalIdentities, () => session.askAsPerson(readIdentities, {}))
  answer(calls.removeExternalIdentity, ({ id }) => session.askAsPerson(unlinkIdentity, { id }))
  answer(calls.externalAuthCatalog, () => session.ask(session.service(), readCatalog, {}))

  answer(calls.getAccountService, () => session.describeService())
  answer(calls.useAccountService, ({ address }) => session.useService(address))

  const noChallenge = () => refuse('noChallenge')
  answer(calls.appleLoginChallenge, noChallenge)
  answer(calls.appleAssociateChallenge, noChallenge)

  const authenticate = async (providerKey: string, handle: Handle, associate: boolean) => {
    const code = objects.get<string>(handle)
    // It is good for one exchange.
    objects.release(handle.pointer)
    return associate ? session.linkProvider(providerKey, code) : flow.signInWithProvider(providerKey, code)
  }
  answer(calls.createWechatAuthorizationCode, ({ code }) => objects.hold('WechatAuthorizationCode', code))
  answer(calls.createHuaweiAuthorizationCode, ({ code }) => objects.hold('HuaweiAuthorizationCode', code))
  answer(calls.authenticateWechat, ({ code, associate }) => authenticate('wechat', code, associate))
  answer(calls.authenticateHuawei, ({ code, associate }) => authenticate('huawei', code, associate))
  return { session, flow }
}

import type { Database } from '../../core/runtime/database.ts'
import {
  accountMediaType,
  describeService,
  endSession,
  linkIdentity,
  openFlow,
  readCatalog,
  readFlow,
  readIdentities,
  readSession,
  signInWithProvider,
  submitToFlow,
  unlinkIdentity,
} from '../../protocol/account_service.ts'
import { AuthError } from '../../protocol/errors.ts'
import { errorReply } from '../../protocol/wire/wire.ts'
import type { Caller } from '../program/callers.ts'
import { authErrorOf, ServiceAnswers, statusOfAuth } from '../program/service_answers.ts'
import { Accounts, profileOf } from './accounts.ts'
import { CodeDelivery, type CodePost } from './deliver_code.ts'
import { type ExternalProvider, ExternalSignIn } from './external_providers.ts'
import { AccountFlows } from './flows.ts'
import { Limits } from './limits.ts'
import { refuseSession } from './refusals.ts'

const clearEachMs = 10 * 60_000

export interface AccountOptions {
  readonly post: CodePost
  readonly showsCodesInTerminal: boolean
  readonly mayRegister: (email: string, caller: Caller) => boolean
  readonly providers?: readonly ExternalProvider[]
}

/** Everything that a browser may ask about accounts. */
export function answerAccounts(
  db: Database,
  { post, showsCodesInTerminal, mayRegister, providers = [] }: AccountOptions,
): { readonly service: ServiceAnswers<Caller>; close(): void } {
  const service = new ServiceAnswers<Caller>({
    path: '/account/',
    mediaType: accountMediaType,
    longestRequest: 64 * 1024,
    admit: (caller) => caller,
    replyFailure(error) {
      const said = authErrorOf(error)
      return { status: statusOfAuth(said), body: errorReply(AuthError, said) }
    },
  })
  const { answer } = service
  const [accounts, limits, delivery] = [new Accounts(db), new Limits(db), new CodeDelivery(post, db)]
  const flows = new AccountFlows({ db, accounts, limits, delivery, mayRegister })
  const external = new ExternalSignIn(providers, { db, accounts, flows })
  const ofSession = (key: string) => (accounts.ofSession(key) ?? refuseSession()).account

  answer(describeService, () => ({ showsCodesInTerminal }))
  answer(openFlow, (opening, caller) => flows.open(opening, caller))
  answer(readFlow, ({ key }) => flows.read(key))
  answer(submitToFlow, (submission, caller) => flows.submit(submission, caller))
  answer(readSession, ({ key }) => profileOf(ofSession(key)))
  answer(endSession, ({ key }) => flows.leave(key))
  answer(readCatalog, () =>
    providers.map(({ key, platforms, sortOrder }) => ({ providerKey: key, platforms, sortOrder })),
  )
  answer(readIdentities, ({ key }) => accounts.identities(ofSession(key).id))
  answer(unlinkIdentity, ({ key, id }) => external.unlink(key, id))
  answer(linkIdentity, async (vouched) => profileOf(await external.link(vouched)))
  answer(signInWithProvider, (vouched) => external.signIn(vouched))

  const clear = () => {
    try {
      flows.clearOld()
      accounts.clearOld()
      limits.clearOld()
    } catch (error) {
      // The disk is full, or another program holds the database: no reason to leave everybody alone.
      console.error(`Old data could not be cleared yet: ${(error as Error).message}`)
    }
  }
  clear()
  const timer = setInterval(clear, clearEachMs).unref()
  return { service, close: () => clearInterval(timer) }
}

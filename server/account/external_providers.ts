import type { WritableDb } from '../../core/runtime/database.ts'
import type { ServiceFlow } from '../../protocol/account_service.ts'
import type { Account, Accounts, Identity } from './accounts.ts'
import type { AccountFlows } from './flows.ts'
import { refuse, refuseSession } from './refusals.ts'

/** Somebody else who knows the person. There is none yet. */
export interface ExternalProvider {
  readonly key: string
  readonly platforms: readonly string[]
  readonly sortOrder: number
  /** Whose code it is. Nothing if it is no good; it fails where the provider can't be asked. */
  exchange(code: string): Promise<{ readonly subject: string; readonly needsEmail: boolean } | undefined>
}

interface Vouched {
  readonly key: string
  readonly providerKey: string
  readonly code: string
}

/** Whom other providers know, and what that is good for here. */
export class ExternalSignIn {
  readonly #providers: readonly ExternalProvider[]
  readonly #db: WritableDb
  readonly #accounts: Accounts
  readonly #flows: AccountFlows

  constructor(
    providers: readonly ExternalProvider[],
    { db, accounts, flows }: { db: WritableDb; accounts: Accounts; flows: AccountFlows },
  ) {
    this.#providers = providers
    this.#db = db
    this.#accounts = accounts
    this.#flows = flows
  }

  async signIn(vouched: Vouched): Promise<ServiceFlow> {
    const { identity, needsEmail } = await this.#exchange(vouched)
    return this.#db.transaction(() => {
      const owner = this.#accounts.withIdentity(identity)
      if (owner) this.#accounts.noteUse(identity)
      if (needsEmail && !owner?.email) return this.#flows.openForIdentity(vouched.key, identity, owner)
      return this.#flows.openSignedIn(vouched.key, owner ?? this.#addAccount(identity))
    })
  }

  async link(vouched: Vouched): Promise<Account> {
    const { identity } = await this.#exchange(vouched)
    return this.#db.transaction(() => {
      const { account } = this.#accounts.ofSession(vouched.key) ?? refuseSession()
      const owner = this.#accounts.withIdentity(identity)
      if (owner && owner.id !== account.id) refuse('identityTaken')
      if (!owner) this.#accounts.link(account.id, identity)
      return account
    })
  }

  unlink(sessionKey: string, id: bigint): void {
    const { account } = this.#accounts.ofSession(sessionKey) ?? refuseSession()
    const linked = this.#accounts.identities(account.id)
    if (!linked.some((identity) => identity.id === id)) refuse('noIdentity')
    // Wherever there is an address, a code by mail signs in.
    if (account.email === null && linked.length === 1) refuse('lastWayIn')
    this.#accounts.unlink(id)
  }

  async #exchange({ providerKey, code }: Vouched) {
    const provider = this.#providers.find(({ key }) => key === providerKey) ?? refuse('noProvider')
    const person = await provider.exchange(code).catch(() => refuse('providerFails'))
    if (!person) refuse('providerRefuses')
    const identity: Identity = { provider: providerKey, subject: person.subject }
    return { identity, needsEmail: person.needsEmail }
  }

  #addAccount(identity: Identity): Account {
    const account = this.#accounts.add(null)
    this.#accounts.link(account.id, identity)
    return account
  }
}

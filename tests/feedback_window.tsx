import '../app/main.tsx'
import { accountCalls } from '../app/account/account_calls.ts'
import { accountSession } from '../app/account/account_session.ts'
import { ClientAccountState } from '../protocol/account.ts'

/** The browser with somebody signed in. */
const session = { credentialRef: 'tests', service: 'https://example.com', signedInAt: '' }
const profile = { accountId: 1, primaryText: 'tests', email: undefined, accountCode: 0, avatar: undefined }
accountCalls.restore = async () => ClientAccountState.of.authenticated({ auth: { session, profile } })
void accountSession.restore()

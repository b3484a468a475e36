import { accountSession } from '../account_session.ts'
import { ExternalAuthCoordinator } from './external_coordinator.ts'

/** Links other accounts to the one that is signed in. An attempt goes on when its page is left. */
export const accountLinking = new ExternalAuthCoordinator({
  intent: () => (accountSession.state.session ? 'associate' : 'login'),
})

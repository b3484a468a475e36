import { onClearLocalData } from '../platform/local_data.ts'
import { deferredServices } from '../shell/deferred_services.ts'
import { accountSession } from './account_session.ts'

deferredServices.add('account_and_sync_restore', () => accountSession.restore())
onClearLocalData(async () => accountSession.signOutLocally())

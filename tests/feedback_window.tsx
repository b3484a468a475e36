import '../app/main.tsx'
import { accountServiceProvider } from '../app/account/account_service.ts'
import { store } from '../app/platform/store.ts'

/** The browser with somebody signed in. */
store.set(accountServiceProvider, { accountId: 'tests' })

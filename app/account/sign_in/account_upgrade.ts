import { store } from '../../platform/store.ts'
import { accountProvider, accountSession } from '../account_session.ts'
import { isAuthPageOpen, openAccountAuthPage } from './open_account_auth_page.tsx'

/** An account that has to get an address before anything else says so by itself, once. */
export function followAccountUpgrades(): void {
  let shownFlowId: string | undefined
  store.sub(accountProvider, () => {
    const { pendingFlow } = accountSession.state
    if (pendingFlow?.type !== 'accountUpgrade' || pendingFlow.ref.flowId === shownFlowId) return
    shownFlowId = pendingFlow.ref.flowId
    if (!isAuthPageOpen()) void openAccountAuthPage()
  })
}

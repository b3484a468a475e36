import type { AccountSecurityFlowType } from '../../../protocol/account.ts'
import { pushPage } from '../../design/routes/pages.ts'
import { accountSession } from '../account_session.ts'
import { authFlowDiagnostics } from '../diagnostics/auth_flow_diagnostics.ts'
import type { AuthEntryPoint } from '../diagnostics/sign_in_record.ts'
import { AccountAuthPage } from './AccountAuthPage.tsx'

interface OpenOptions {
  /** What is to be changed in the account. Without it somebody signs in. */
  readonly action?: AccountSecurityFlowType
  /** From where it is opened, for reports of a sign-in that is stuck. */
  readonly entryPoint?: AuthEntryPoint
  /** Of the panel that it is opened from: `usePushPage()`. */
  readonly push?: typeof pushPage
}

let openPages = 0
export const isAuthPageOpen = () => openPages > 0

/** Resolves when the page has been left, whatever has come of it. */
export async function openAccountAuthPage({
  action,
  entryPoint = 'unknown',
  push = pushPage,
}: OpenOptions = {}): Promise<void> {
  openPages++
  const visit = authFlowDiagnostics.startPageFlow(entryPoint)
  await push((page) => <AccountAuthPage action={action} onClose={() => page.close()} />)
  openPages--
  authFlowDiagnostics.endPageFlow(visit)
  accountSession.clearCompletedFlow()
}

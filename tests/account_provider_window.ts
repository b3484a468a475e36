import '../app/main.tsx'
import { accountCalls } from '../app/account/account_calls.ts'
import { addExternalAuthAdapter, externalAuthErrorOf } from '../app/account/external/external_auth.ts'

/** The browser with another provider that knows the person. */
addExternalAuthAdapter({
  providerKey: 'wechat',
  isAvailable: async () => true,
  async authenticate(intent, onCredential) {
    onCredential()
    try {
      const credential = { provider: 'wechat', code: 'ann elsewhere' } as const
      const state = await accountCalls.authenticateExternal(credential, intent)
      if (state.tag === 'authenticated') return { kind: 'session', session: state.auth }
      return state.tag === 'pending' ? { kind: 'accountFlow', flow: state.flow } : { kind: 'cancelled' }
    } catch (error) {
      return { kind: 'failed', error: externalAuthErrorOf(error) }
    }
  },
  cancel: async () => {},
})

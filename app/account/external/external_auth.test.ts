import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { AccountFlowInput } from '../../../protocol/account.ts'
import { testServer } from '../../../tests/account_person.ts'
import { testWindow } from '../../../tests/test_window.ts'
import type { ExternalAuthAdapter, ExternalAuthOutcome } from './external_auth.ts'

const { accountCalls } = await import('../account_calls.ts')
const { accountSession } = await import('../account_session.ts')
const { addExternalAuthAdapter, externalAuthErrorOf } = await import('./external_auth.ts')
const { externalAuthCatalogProvider, refreshExternalCatalogIfStale } = await import('./external_catalog.ts')
const { ExternalAuthCoordinator } = await import('./external_coordinator.ts')
const { store } = await import('../../platform/store.ts')

const ann = 'ann@example.com'

/** A provider that only tests have. It vouches for whoever the test names. */
function provider() {
  let speak: (code: string) => void = () => {}
  const adapter: ExternalAuthAdapter = {
    providerKey: 'wechat',
    isAvailable: async () => true,
    async authenticate(intent, onCredential): Promise<ExternalAuthOutcome> {
      const code = await new Promise<string>((resolve) => {
        speak = resolve
      })
      onCredential()
      try {
        const state = await accountCalls.authenticateExternal({ provider: 'wechat', code }, intent)
        if (state.tag === 'authenticated') return { kind: 'session', session: state.auth }
        return state.tag === 'pending' ? { kind: 'accountFlow', flow: state.flow } : { kind: 'cancelled' }
      } catch (error) {
        return { kind: 'failed', error: externalAuthErrorOf(error) }
      }
    },
    cancel: async () => speak('nobody'),
  }
  return { adapter, vouchFor: (code: string) => speak(code) }
}

test('another provider signs in, asks for an address first, and can be linked', async (t) => {
  const exchange = async (code: string) =>
    code === 'nobody' ? undefined : { subject: code, needsEmail: true }
  const catalog = [
    { key: 'other', platforms: ['android'], sortOrder: 1, exchange },
    { key: 'wechat', platforms: ['android'], sortOrder: 2, exchange },
  ]
  const server = await testServer(t, {}, { providers: catalog })
  writeFileSync(join(testWindow.supportFolder, 'services.json'), JSON.stringify({ account: server.address }))
  await refreshExternalCatalogIfStale()
  assert.deepEqual(store.get(externalAuthCatalogProvider), [])
  const { adapter, vouchFor } = provider()
  addExternalAuthAdapter(adapter)
  assert.throws(() => addExternalAuthAdapter(adapter), /Duplicate/)
  await refreshExternalCatalogIfStale()
  const offered = store.get(externalAuthCatalogProvider)
  assert.deepEqual(
    offered.map(({ entry }) => entry.providerKey),
    ['wechat'],
  )

  const coordinator = new ExternalAuthCoordinator({
    intent: () => (accountSession.state.session ? 'associate' : 'login'),
  })
  t.after(() => coordinator.dispose())
  const use = async (person: string) => {
    const done = coordinator.start('wechat')
    void coordinator.start('wechat')
    vouchFor(person)
    await done
    const { status, error } = coordinator.state
    return error ?? status
  }
  assert.equal(await use('nobody'), 'providerFailure')
  assert.equal(await use('ann'), 'flowPending')
  const { of } = AccountFlowInput
  await accountSession.submitFlowInput(of.submitEmail({ email: ann }))
  await accountSession.submitFlowInput(of.submitCode({ code: server.codeFor(ann) }))
  assert.equal(accountSession.state.session?.profile.email, ann)
  assert.equal(await use('ann at work'), 'authenticated')
  await accountSession.loadExternalIdentities()
  assert.equal(accountSession.state.externalIdentities?.length, 2)

  await accountSession.logout()
  assert.equal(await use('ann at work'), 'authenticated')
  const abandoned = coordinator.start('wechat')
  await accountSession.logout()
  await abandoned
  assert.equal(coordinator.state.status, 'cancelled')
  await coordinator.start('unknown')
  assert.equal(coordinator.state.error, 'unavailable')
})

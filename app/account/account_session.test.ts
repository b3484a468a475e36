import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { AccountFlowInput } from '../../protocol/account.ts'
import { accountPerson, testServer } from '../../tests/account_person.ts'
import { testWindow } from '../../tests/test_window.ts'

const { accountCalls } = await import('./account_calls.ts')
const { accountActions } = await import('./account_actions.ts')
const { AccountSessionController, accountSession } = await import('./account_session.ts')
const { describeSignIn } = await import('./describe_sign_in.ts')
const { handleSessionExpiry } = await import('./session_expiry.tsx')
const { runRepositoryAction } = await import('../core_bridge/runtime/repository_support.ts')

const ann = 'ann@example.com'
const { of } = AccountFlowInput
const stateNow = () => accountSession.state
const useServer = (address: string) =>
  writeFileSync(join(testWindow.supportFolder, 'services.json'), JSON.stringify({ account: address }))

test('a session that was ended elsewhere is asked about once, whoever finds out', async (t) => {
  const server = await testServer(t)
  useServer(server.address)
  assert.equal(describeSignIn().authMode, 'authContextUnavailable')
  await accountSession.restore()
  assert.equal(stateNow().session, undefined)
  assert.equal(describeSignIn().authMode, 'anonymousAtObservation')
  await accountSession.startFlow('register')
  await accountSession.submitFlowInput(of.submitEmail({ email: ann }))
  await assert.rejects(accountSession.submitFlowInput(of.submitCode({ code: 'wrong' })))
  assert.equal(stateNow().pendingFlow?.phase, 'code', 'a wrong code leaves the flow where it is')
  await accountSession.submitFlowInput(of.submitCode({ code: server.codeFor(ann) }))
  assert.equal(stateNow().session?.profile.email, ann)
  const signIn = describeSignIn()
  assert.deepEqual(
    [signIn.authMode, signIn.accountId],
    ['accountClaim', stateNow().session?.profile.accountId],
  )
  assert.equal(describeSignIn().authContextId, signIn.authContextId)
  assert.equal(stateNow().pendingFlow, undefined)

  const other = await accountPerson(t, server.address)
  await other.start('recoverPassword')
  await other.typeEmail(ann)
  await other.typeCode(server.codeFor(ann))
  await other.typePassword('correct horse')

  const asked: ((answer: boolean) => void)[] = []
  let signInOpened = 0
  handleSessionExpiry({
    ask: () => new Promise((answer) => asked.push(answer)),
    openSignIn: async () => {
      signInOpened++
    },
  })
  const askThrice = () =>
    Promise.all([1, 2, 3].map(() => runRepositoryAction('test', accountCalls.identities)))
  const outcomes = async () => (await askThrice()).map(({ outcome }) => outcome).sort()
  assert.deepEqual(await outcomes(), ['authHandled', 'failure', 'failure'])
  asked[0]?.(false)
  await new Promise(setImmediate)
  assert(stateNow().session, 'whoever says "Later" stays')
  await outcomes()
  assert.equal(asked.length, 2)
  asked[1]?.(true)
  await new Promise(setImmediate)
  assert.deepEqual([stateNow().session, signInOpened], [undefined, 1])
})

test('a password changed here ends the session, and the page can still say so', async (t) => {
  const server = await testServer(t)
  useServer(server.address)
  await accountSession.startFlow('emailLogin')
  await accountSession.submitFlowInput(of.submitEmail({ email: ann }))
  await accountSession.submitFlowInput(of.submitCode({ code: server.codeFor(ann) }))
  await accountSession.startFlow('changePassword')
  assert(stateNow().session, 'who changes something stays signed in')
  await accountSession.submitFlowInput(of.submitEmail({ email: ann }))
  await accountSession.submitFlowInput(of.submitCode({ code: server.codeFor(ann) }))
  await accountSession.submitFlowInput(of.submitPassword({ password: 'correct horse' }))
  const { session, pendingFlow } = stateNow()
  assert.deepEqual([session, pendingFlow?.phase], [undefined, 'completed'])
  accountSession.clearCompletedFlow()
  assert.equal(stateNow().pendingFlow, undefined)
})

test('what changes the account runs alone, and an old answer changes nothing', async () => {
  const events: string[] = []
  const controller = new AccountSessionController({
    ...accountCalls,
    restore: async () => {
      events.push('restore')
      controller.signOutLocally()
      return { union: 'ClientAccountState', tag: 'pending', flow: {} as never }
    },
  })
  const step = (name: string, fails = false) =>
    controller.runAuthTransition(async () => {
      events.push(`${name} begins`)
      await new Promise(setImmediate)
      events.push(`${name} ends`)
      if (fails) throw new Error(name)
    })
  const [first] = await Promise.allSettled([step('first', true), step('second'), controller.restore()])
  assert.equal(first.status, 'rejected')
  assert.deepEqual(events, ['first begins', 'first ends', 'second begins', 'second ends', 'restore'])
  assert.deepEqual([controller.state.pendingFlow, controller.state.transitionRunning], [undefined, false])
})

test('a failed action says why, until the next one', async (t) => {
  assert.equal(await accountActions.loadExternalIdentities(), false)
  assert.equal(stateNow().errorMessage, undefined)
  const server = await testServer(t)
  useServer(server.address)
  await accountSession.startFlow('emailLogin')
  await accountSession.submitFlowInput(of.submitEmail({ email: ann }))
  await accountSession.submitFlowInput(of.submitCode({ code: server.codeFor(ann) }))
  await server.stop()
  assert.equal(await accountActions.removeExternalIdentity(1n), false)
  assert(stateNow().errorMessage)
  assert.equal(await accountActions.signOut(), true)
  assert.deepEqual([stateNow().errorMessage, stateNow().session], [undefined, undefined])
})

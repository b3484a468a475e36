import assert from 'node:assert/strict'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { findWaysWith } from '../../network/ways.ts'
import {
  AccountFlowInput,
  authenticateWechat,
  createWechatAuthorizationCode,
  externalAuthCatalog,
  externalIdentities,
  getAccountService,
  logoutAccount,
  removeExternalIdentity,
  useAccountService,
} from '../../protocol/account.ts'
import { accountMediaType, describeService } from '../../protocol/account_service.ts'
import { clearLocalData } from '../../protocol/runtime.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { backUp, restore } from '../../server/program/storage.ts'
import { accountPerson, refusalOf, session, testServer } from '../../tests/account_person.ts'
import { lossyWay } from '../../tests/lossy_way.ts'
import { startStrictProxy } from '../../tests/strict_proxy.ts'
import { testCore } from '../runtime/test_core.ts'
import { askService } from './ask_service.ts'

const ann = 'ann@example.com'
const bob = 'bob@example.com'
const password = 'correct horse'

type Server = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<typeof accountPerson>>

async function signIn(server: Server, person: Person, email = ann) {
  await person.start('emailLogin')
  await person.typeEmail(email)
  const { auth } = await person.typeCode(server.codeFor(email))
  return auth?.profile.accountId
}

async function setPassword(server: Server, person: Person, chosen = password) {
  await person.start('changePassword')
  await person.typeEmail(ann)
  await person.typeCode(server.codeFor(ann))
  return person.typePassword(chosen)
}

async function signInByPassword(person: Person, email: string, typed: string) {
  await person.start('passwordLogin')
  await person.typeEmail(email)
  return person.typePassword(typed)
}

test('whoever has typed the code is signed in, also after a restart without network', async (t) => {
  const server = await testServer(t)
  const person = await accountPerson(t, server.address)
  assert.equal((await person.restore()).tag, 'signedOut')
  await person.start('register')
  const asked = await person.typeEmail(' Ann@Example.com')
  assert.deepEqual([asked.phase, asked.codeStepText, asked.emailFixed], ['code', ann, false])
  const done = await person.typeCode(server.codeFor(ann))
  assert.deepEqual([done.phase, done.auth?.profile.primaryText], ['completed', 'ann'])
  person.core.close()
  await server.stop()
  const later = await accountPerson(t, server.address, person.folder)
  const state = await later.restore()
  assert(state.tag === 'authenticated')
  assert.equal(state.auth.profile.email, ann)
})

test('a new password ends every session, and only it signs in', async (t) => {
  const server = await testServer(t)
  const [first, second] = [await accountPerson(t, server.address), await accountPerson(t, server.address)]
  await signIn(server, first)
  await signIn(server, second)
  assert.equal((await setPassword(server, first)).phase, 'completed')
  assert.equal(await refusalOf(second.call(externalIdentities, { session })), 'sessionExpired')
  assert.equal(await first.isSignedIn(), false)

  assert.match(await refusalOf(signInByPassword(first, ann, 'wrong horse')), /^401 /)
  assert.equal((await first.typePassword(password)).auth?.profile.email, ann)
  assert.match(await refusalOf(setPassword(server, first, '1234567')), /\(code: validation\)$/)
  assert.equal((await first.typePassword('12345678')).phase, 'completed')
  assert.match(await refusalOf(signInByPassword(first, ann, password)), /^401 /)

  await first.start('recoverPassword')
  await first.typeEmail(ann)
  assert.equal((await first.typeCode(server.codeFor(ann))).phase, 'newPassword')
  await first.typePassword(password)
  assert((await signInByPassword(first, ann, password)).auth)
})

test('without network a person signs out at once, and the service hears of it later', async (t) => {
  const server = await testServer(t)
  const person = await accountPerson(t, server.address)
  await signIn(server, person)
  await server.stop()
  await person.call(logoutAccount, { session })
  assert.equal(await person.isSignedIn(), false)
  await server.start()
  const db = new DatabaseSync(join(server.folder, 'server.sqlite'))
  t.after(() => db.close())
  const allSessionsEnded = async () => {
    while (db.prepare('SELECT 1 FROM session').get()) await new Promise((resolve) => setTimeout(resolve, 20))
  }
  await allSessionsEnded()
  await signIn(server, person)
  await person.call(clearLocalData, { runtime: Handle.standing('NativeRuntime'), dbPath: person.dbPath })
  await allSessionsEnded()
})

test('a server that never answers keeps no other from hearing of a sign-out, and nobody from giving up', async (t) => {
  const silent = createServer(() => {}).listen(0, '127.0.0.1')
  await new Promise((resolve) => silent.once('listening', resolve))
  t.after(() => {
    silent.closeAllConnections()
    silent.close()
  })
  const server = await testServer(t)
  const person = await accountPerson(t, server.address)
  await signIn(server, person)
  const file = join(person.folder, 'services.json')
  const silentAddress = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`
  const db = new DatabaseSync(person.dbPath)
  db.exec(`INSERT INTO account_farewell (service, sealed_key)
    SELECT '${silentAddress}', sealed_key FROM account_session`)
  await person.call(logoutAccount, { session })
  while (server.sessions() > 0) await new Promise((resolve) => setTimeout(resolve, 20))

  await person.start('emailLogin')
  const flow = await person.typeEmail(ann)
  db.exec(`UPDATE account_flow SET service = '${silentAddress}'`)
  db.close()
  writeFileSync(file, JSON.stringify({ account: silentAddress }))
  // Nobody has to sit out how long a service may take.
  const { timeout } = AbortSignal
  t.mock.method(AbortSignal, 'timeout', (ms: number) => timeout.call(AbortSignal, Math.ceil(ms / 10)))
  const asking = refusalOf(person.typeCode(server.codeFor(ann)))
  assert.equal((await person.submit(AccountFlowInput.of.cancel())).phase, 'cancelled')
  assert.equal(await asking, 'network')
  assert.equal(flow.phase, 'code')
})

test('a byte now and then is no answer', { timeout: 20_000 }, async (t) => {
  const mediaType = 'application/x-test'
  const dripping = createServer((_, response) => {
    response.writeHead(200, { 'content-type': mediaType })
    const drip = setInterval(() => response.write('x'), 10)
    response.on('close', () => clearInterval(drip))
  }).listen(0, '127.0.0.1')
  t.after(() => dripping.close())
  await new Promise((resolve) => dripping.once('listening', resolve))
  const service = `http://127.0.0.1:${(dripping.address() as AddressInfo).port}`
  const way = { path: '/', mediaType, patienceMs: 500, longestAnswer: 1_000_000 }
  await assert.rejects(askService(service, getAccountService, {}, way), /no answer in time/)
})

test('the server has its whole time, however long somebody has searched for the password of the proxy', async (t) => {
  const server = await testServer(t)
  const { port } = await startStrictProxy(t, {
    ports: { 'account.test': Number(new URL(server.address).port) },
  })
  const forget = findWaysWith({
    waysTo: async () => [{ kind: 'http', host: '127.0.0.1', port }],
    async loginTo() {
      await pause(800)
      return { username: 'ann', password: 'p:w' }
    },
  })
  t.after(forget)
  const way = { path: '/account/', mediaType: accountMediaType, patienceMs: 500, longestAnswer: 1_000_000 }
  const described = await askService('http://account.test', describeService, {}, way)
  assert.equal(described.showsCodesInTerminal, true)
})

test('what was heard counts once, however many answers are lost', async (t) => {
  const server = await testServer(t)
  const way = await lossyWay(t, server.address)
  const person = await accountPerson(t, way.address)
  await person.start('emailLogin')
  way.lose(1)
  assert.equal((await person.typeEmail(ann)).phase, 'code')
  assert.equal(server.printed.length, 1, 'one code has gone out')

  const code = server.codeFor(ann)
  way.lose(1, server.stop)
  assert.equal(await refusalOf(person.typeCode(code)), 'network')
  assert.equal((await person.restore()).tag, 'pending')
  await server.start()
  assert.equal((await person.typeCode(code)).auth?.profile.email, ann)
  const db = new DatabaseSync(join(server.folder, 'server.sqlite'))
  t.after(() => db.close())
  const count = (table: string) => db.prepare(`SELECT count(*) AS rows FROM ${table}`).get()?.rows
  assert.deepEqual([count('account'), count('session')], [1, 1])
})

test('neither the database nor the profile holds a password, a code or a key', async (t) => {
  const server = await testServer(t)
  const way = await lossyWay(t, server.address)
  const person = await accountPerson(t, way.address)
  await signIn(server, person)
  await setPassword(server, person)
  await signInByPassword(person, ann, password)
  await person.start('deleteAccount')
  await person.typeEmail(ann)
  const secrets = [password, server.codeFor(ann), ...way.keys()]
  assert.equal(secrets.length, 6)
  for (const folder of [server.folder, person.folder])
    for (const name of readdirSync(folder)) {
      const content = name === 'parts' ? '' : readFileSync(join(folder, name), 'latin1')
      assert.deepEqual(
        secrets.filter((secret) => content.includes(secret)),
        [],
        name,
      )
    }
})

test('neither a hundred questions nor a restart gives more codes or more guesses', async (t) => {
  const server = await testServer(t)
  const person = await accountPerson(t, server.address)
  await person.start('emailLogin')
  await person.typeEmail(ann)
  const tooOften = '429 account_flow_rate_limited (code: auth_rate_limited)'
  const askAgain = async (times: number) => {
    for (let time = 0; time < times; time++) {
      await person.start('emailLogin')
      assert.equal(await refusalOf(person.typeEmail(ann)), tooOften)
    }
  }
  await askAgain(50)
  await server.stop()
  await server.start()
  await askAgain(49)
  assert.equal(server.printed.length, 1)

  await person.start('emailLogin')
  await person.typeEmail(bob)
  const code = server.codeFor(bob)
  const wrong = code === '000000' ? '000001' : '000000'
  const guesses: string[] = []
  for (let guess = 0; guess < 6; guess++) {
    if (guess === 3) {
      await server.stop()
      await server.start()
    }
    guesses.push(await refusalOf(person.typeCode(wrong)))
  }
  const exhausted = '400 account_flow_code_attempts_exhausted (code: validation)'
  assert.deepEqual(guesses, [...Array(5).fill('400 account_flow_invalid_code (code: validation)'), exhausted])
  assert.equal(await refusalOf(person.typeCode(code)), exhausted)
  assert.equal(await refusalOf(person.submit(AccountFlowInput.of.resendCode())), tooOften)

  const wrongPasswords: string[] = []
  for (let guess = 0; guess < 11; guess++)
    wrongPasswords.push((await refusalOf(signInByPassword(person, ann, `guess ${guess}`))).slice(0, 3))
  assert.deepEqual(wrongPasswords, [...Array(10).fill('401'), '429'])
})

test('nobody can tell who has an account, and only those whom the settings name get one', async (t) => {
  const server = await testServer(t, { proxy: '127.0.0.1', accounts: [ann, 'example.org'] })
  const person = await accountPerson(t, server.address)
  assert(await signIn(server, person))
  const stranger = await accountPerson(t, server.address)
  const seenBy = async (type: 'emailLogin' | 'recoverPassword', email: string) => {
    await stranger.start(type)
    const { phase, codeStepText, emailFixed, revision } = await stranger.typeEmail(email)
    const guess = await refusalOf(stranger.typeCode('x'))
    return { phase, isSame: codeStepText === email, emailFixed, revision, guess }
  }
  assert.deepEqual(await seenBy('emailLogin', ann), await seenBy('emailLogin', 'eve@example.net'))
  assert.deepEqual(await seenBy('recoverPassword', 'x@example.org'), await seenBy('recoverPassword', 'y@b.c'))
  assert(
    await refusalOf(signInByPassword(stranger, ann, 'x')),
    await refusalOf(signInByPassword(stranger, bob, 'x')),
  )
  const { printed } = server
  const told = (words: string) => printed.filter((line) => line.startsWith(words)).length
  assert.deepEqual([told(`Code for ${ann}: `), told('Code for ')], [2, 2])
  assert.deepEqual([told('No code for eve@example.net: '), told('Nobody can register yet')], [1, 0])
  assert(await signIn(server, stranger, 'fay@example.org'))

  const closed = await testServer(t, { accounts: [ann] })
  const neighbour = await accountPerson(t, closed.address)
  await neighbour.start('emailLogin')
  await neighbour.typeEmail(bob)
  assert.match(
    closed.printed.join('\n'),
    /^No code for .*$/,
    'a list that is given holds on this computer too',
  )
  const unnamed = await testServer(t, { proxy: '127.0.0.1' })
  assert.match(unnamed.printed.join('\n'), /^Nobody can register yet\. .*settings\.json/)
})

test('an address that is taken is told only to whoever reads its mail', async (t) => {
  const server = await testServer(t)
  const [person, other] = [await accountPerson(t, server.address), await accountPerson(t, server.address)]
  await signIn(server, other, bob)
  const id = await signIn(server, person)
  const opened = await person.start('changeEmail')
  assert.deepEqual([opened.phase, opened.codeStepText, opened.emailFixed], ['email', ann, true])
  assert.match(await refusalOf(person.typeEmail(bob)), /account_flow_email_conflict/)
  await person.typeEmail(ann)
  assert.equal((await person.typeCode(server.codeFor(ann))).phase, 'newEmail')
  assert.equal((await person.typeEmail(bob)).phase, 'code')
  assert.equal((await person.typeCode(server.codeFor(bob))).phase, 'emailConflict')
  const free = 'ann@example.org'
  assert.equal((await person.typeEmail(free)).phase, 'code')
  assert.equal((await person.typeCode(server.codeFor(free))).phase, 'completed')
  assert.equal(await person.isSignedIn(), false)
  assert.equal(await signIn(server, person, free), id)
})

test('a flow that was begun with the address before ends with it, and says that it has expired', async (t) => {
  const server = await testServer(t)
  const [person, finder] = [await accountPerson(t, server.address), await accountPerson(t, server.address)]
  await signIn(server, person)
  await finder.start('recoverPassword')
  await finder.typeEmail(ann)
  assert.equal((await finder.typeCode(server.codeFor(ann))).phase, 'newPassword')
  await person.start('changeEmail')
  await person.typeEmail(ann)
  await person.typeCode(server.codeFor(ann))
  assert.match(await refusalOf(person.typeEmail(ann)), /account_flow_email_conflict/)
  await person.typeEmail(bob)
  await person.typeCode(server.codeFor(bob))
  assert.equal((await finder.typePassword(password)).phase, 'expired')
})

test('a flow is found again where it stood, by a window that first hears who is signed in', async (t) => {
  const server = await testServer(t)
  const person = await accountPerson(t, server.address)
  await signIn(server, person)
  await person.start('deleteAccount')
  await person.typeEmail(ann)
  assert.equal((await person.restore()).tag, 'pending')
  person.core.close()
  const later = await accountPerson(t, server.address, person.folder)
  assert.equal(await later.isSignedIn(), true)
  assert.equal((await later.start('deleteAccount')).phase, 'code')
})

test('a copy made while people sign in holds all of them, and a deleted account leaves nothing', async (t) => {
  const server = await testServer(t)
  const people = await Promise.all([1, 2, 3].map(() => accountPerson(t, server.address)))
  const names = ['a@b.example', 'b@b.example', 'c@b.example'] as const
  const file = join(server.folder, 'copy')
  const [first, second, third] = people as [Person, Person, Person]
  await signIn(server, first, names[0])
  const secondId = await signIn(server, second, names[1])
  const signingIn = signIn(server, third, names[2])
  backUp(server.folder, file)
  await signingIn

  await second.start('deleteAccount')
  await second.typeEmail(names[1])
  assert.equal((await second.typeCode(server.codeFor(names[1]))).phase, 'confirmDeletion')
  assert.equal((await second.submit(AccountFlowInput.of.confirmDeletion())).phase, 'completed')
  const left = ['server.sqlite', 'server.sqlite-wal'].map((name) =>
    readFileSync(join(server.folder, name), 'latin1'),
  )
  assert(!left.join().includes(names[1]))

  await server.stop()
  const elsewhere = await testServer(t, { address: server.address.replace('http://', '') })
  restore(elsewhere.folder, file)
  assert.deepEqual(await first.call(externalIdentities, { session }), [])
  assert.equal(await signIn(elsewhere, second, names[1]), secondId)
})

test('who else vouches for a person is linked, signs in, and never goes as the last way in', async (t) => {
  const exchange = async (code: string) =>
    code.startsWith('good') ? { subject: code, needsEmail: code.includes('strict') } : undefined
  const providers = [{ key: 'wechat', platforms: ['android'], sortOrder: 1, exchange }]
  const server = await testServer(t, {}, { providers })
  const person = await accountPerson(t, server.address)
  assert.deepEqual(await person.call(externalAuthCatalog, { session }), [
    { providerKey: 'wechat', platforms: ['android'], sortOrder: 1 },
  ])
  const use = async (typed: string, associate: boolean) => {
    const code = await person.call(createWechatAuthorizationCode, { code: typed })
    const state = await person.call(authenticateWechat, { session, code, associate })
    await person.restore()
    return state.tag === 'pending' ? state.flow.type : state.tag
  }
  const unlinkFirst = async () => {
    const [identity] = await person.call(externalIdentities, { session })
    return person.call(removeExternalIdentity, { session, id: identity?.id ?? 0n })
  }
  const signOut = () => person.call(logoutAccount, { session })

  const id = await signIn(server, person)
  assert.match(await refusalOf(use('bad', true)), /invalid_external_credential/)
  assert.equal(await use('good', true), 'authenticated')
  await signOut()
  assert.equal(await use('good', false), 'authenticated')
  const state = await person.restore()
  assert(state.tag === 'authenticated' && state.auth.profile.accountId === id)
  await unlinkFirst()
  await signOut()

  assert.equal(await use('good alone', false), 'authenticated')
  assert.match(await refusalOf(unlinkFirst()), /last_login_method/)
  assert.equal((await person.start('changeEmail')).phase, 'newEmail')
  await signOut()

  assert.equal(await use('good strict', false), 'externalBinding')
  await person.typeEmail(ann)
  const bound = await person.typeCode(server.codeFor(ann))
  assert.equal(bound.auth?.profile.accountId, id)
  assert.equal((await person.call(externalIdentities, { session })).length, 1)
})

test('an address is kept only where an account service answers safely', async (t) => {
  const server = await testServer(t)
  const stranger = createServer((_, response) => response.end('<h1>Welcome</h1>')).listen(0, '127.0.0.1')
  t.after(() => stranger.close())
  await new Promise((resolve) => stranger.once('listening', resolve))
  const core = testCore()
  await core.open()
  t.after(() => core.core.close())
  const path = join(core.folder, 'services.json')
  writeFileSync(path, '{ "site": "" }')
  assert.deepEqual(await core.call(getAccountService), { address: undefined, showsCodesInTerminal: false })
  const strange = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`
  const use = (address: string) => core.call(useAccountService, { address })
  const refused = await Promise.all(
    ['http://example.com', 'ftp://localhost', 'two words', strange, 'http://127.0.0.1:1'].map((address) =>
      refusalOf(use(address)),
    ),
  )
  assert.deepEqual(
    refused.map((refusal) => refusal.slice(0, 3)),
    ['400', '400', '400', '404', 'net'],
  )
  assert.equal(readFileSync(path, 'utf8'), '{ "site": "" }')
  const silent = createServer(() => {}).listen(0, '127.0.0.1')
  t.after(() => {
    silent.closeAllConnections()
    silent.close()
  })
  await new Promise((resolve) => silent.once('listening', resolve))
  const trial = refusalOf(use(`http://127.0.0.1:${(silent.address() as AddressInfo).port}`))
  await core.call(getAccountService)
  assert.equal(await trial, 'network', 'nobody waits for it any more')
  const known = { address: server.address, showsCodesInTerminal: true }
  assert.deepEqual(await use(server.address.replace('http://', '')), known)
  assert.deepEqual(await use(` ${server.address}/ `), known)
  assert.deepEqual(await core.call(getAccountService), known)
  assert.deepEqual(JSON.parse(readFileSync(path, 'utf8')), { site: '', account: server.address })
})

import assert from 'node:assert/strict'
import { mkdtempSync } from 'node:fs'
import { createServer, type RequestListener, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import {
  getFeedback,
  listFeedback,
  listFeedbackMessages,
  markFeedbackRead,
  sendFeedbackMessage,
  submitFeedback,
} from '../../protocol/feedback.ts'
import { Handle, OperationError } from '../../protocol/wire/wire.ts'
import { feedbackService } from '../../server/feedback/feedback_service.ts'
import { FeedbackStore } from '../../server/feedback/feedback_store.ts'
import { accountPerson, testServer } from '../../tests/account_person.ts'
import { testCore } from '../runtime/test_core.ts'

const session = Handle.standing('FeedbackSession')
const written = { session, category: 'question', title: 'Why?', content: 'Tell me' } as const

async function serve(test: TestContext, answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const stop = () => {
    server.closeAllConnections()
    server.close()
  }
  test.after(stop)
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, stop }
}

async function coreFor(test: TestContext, address: string) {
  const core = testCore(undefined, { feedbackService: { address, name: 'tests' } })
  await core.open()
  test.after(() => core.core.close())
  return core
}

const newFile = () => join(mkdtempSync(join(tmpdir(), 'feedback-')), 'feedback.sqlite')

test('each account of a computer sees its own feedback only', async (t) => {
  const feedback = await serve(t, feedbackService(newFile()))
  const server = await testServer(t)
  const options = { feedbackService: { address: feedback.address, name: 'tests' } }
  const person = await accountPerson(t, server.address, undefined, options)
  const writeAs = async (email: string | undefined) => {
    if (email !== undefined) {
      await person.start('emailLogin')
      await person.typeEmail(email)
      await person.typeCode(server.codeFor(email))
    }
    await person.call(submitFeedback, {
      ...written,
      title: email ?? 'nobody',
      platform: 'android',
      version: '1',
    })
    const { items } = await person.call(listFeedback, { session, page: 1, pageSize: 50 })
    return items.map(({ title }) => title)
  }
  assert.deepEqual(await writeAs(undefined), ['nobody'])
  assert.deepEqual(await writeAs('ann@example.com'), ['ann@example.com'])
  assert.deepEqual(await writeAs('bob@example.com'), ['bob@example.com'])
})

test('a person and the staff talk, and nobody else listens', async (t) => {
  const file = newFile()
  const { address } = await serve(t, feedbackService(file))
  const { call } = await coreFor(t, address)
  const staff = new FeedbackStore(file)
  t.after(() => staff.close())

  const sent = await call(submitFeedback, { ...written, platform: 'android', version: '1.2' })
  const { id: feedbackId } = sent
  assert.equal(staff.find(feedbackId, null)?.platform, process.platform)
  for (let at = 0; at < 51; at++) staff.say(feedbackId, 'admin', `Answer ${at}`)
  staff.setStatus(feedbackId, 'inProgress')
  const page = await call(listFeedback, { session, page: 1, pageSize: 50 })
  assert.deepEqual(
    page.items.map(({ title, status, unreadCount }) => ({ title, status, unreadCount })),
    [{ title: 'Why?', status: 'inProgress', unreadCount: 51 }],
  )
  assert.equal((await call(markFeedbackRead, { session, feedbackId })).unreadCount, 0)
  const { body } = await call(sendFeedbackMessage, { session, feedbackId, body: 'Thanks' })
  const about = { session, feedbackId, after: undefined }
  const last = await call(listFeedbackMessages, { ...about, before: undefined })
  assert.deepEqual(
    [last.messages.length, last.messages[0]?.body, last.messages.at(-1), last.hasMore],
    [50, 'Answer 2', { ...last.messages.at(-1), author: 'user', body }, true],
  )
  const first = await call(listFeedbackMessages, { ...about, before: last.messages[0]?.id })
  assert.deepEqual(
    [first.messages.map((each) => each.body), first.hasMore],
    [['Answer 0', 'Answer 1'], false],
  )

  const stranger = await coreFor(t, address)
  assert.equal((await stranger.call(listFeedback, { session, page: 1, pageSize: 50 })).total, 0)
  await assert.rejects(stranger.call(getFeedback, { session, feedbackId }))
  const statusFor = (headers: Record<string, string>) =>
    new Promise((resolve) => {
      request(`${address}/feedback`, { headers }, (response) => resolve(response.statusCode)).end()
    })
  const authorization = `Bearer ${'0'.repeat(64)}`
  assert.deepEqual(
    await Promise.all([
      statusFor({ authorization }),
      statusFor({}),
      statusFor({ authorization, 'sec-fetch-site': 'cross-site' }),
      statusFor({ authorization, origin: 'http://evil.example' }),
      statusFor({ authorization, host: 'evil.example' }),
    ]),
    [200, 401, 403, 403, 403],
  )
})

test('no fault on the way reads as success', async (t) => {
  const kindOf = async (answer: RequestListener) => {
    const { address } = await serve(t, answer)
    const { call } = await coreFor(t, address)
    const error = await call(submitFeedback, { ...written, platform: 'android', version: undefined }).then(
      () => undefined,
      (thrown: OperationError) => thrown,
    )
    assert(error instanceof OperationError)
    const { tag, field0 } = error.value as { tag: string; field0?: { kind?: { tag: string } } }
    return tag === 'common' ? field0?.kind?.tag : tag
  }
  const faults: [string, RequestListener, string][] = [
    ['a page of a hotel', (_, response) => response.end('<h1>Welcome</h1>'), 'network'],
    ['somebody else', (_, response) => response.end('{"ok":true}'), 'network'],
    ['a lost connection', (_, response) => response.destroy(), 'network'],
    [
      'half an answer',
      (_, response) => response.writeHead(200, { 'content-length': 99 }).write('{', () => response.destroy()),
      'network',
    ],
    ['another place', (_, response) => response.writeHead(307, { location: '/' }).end(), 'network'],
    ['a broken service', (_, response) => response.writeHead(500).end(), 'server'],
    ['a refusal', (_, response) => response.writeHead(401).end(), 'unauthorized'],
  ]
  for (const [name, answer, kind] of faults) assert.equal(await kindOf(answer), kind, name)
})

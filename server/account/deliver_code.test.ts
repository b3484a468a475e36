import assert from 'node:assert/strict'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { type TestContext, test } from 'node:test'
import { AccountFlowInput, resumeAccountFlow } from '../../protocol/account.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { accountPerson, refusalOf, testServer } from '../../tests/account_person.ts'

/** Takes mails, and may keep the sender waiting for its answer. */
async function mailbox(test: TestContext) {
  const mails: string[] = []
  let answer = (socket: Socket) => void socket.write('250 taken\r\n')
  const server = createServer((socket) => {
    let mail: string | undefined
    socket.write('220 hello\r\n')
    socket.on('error', () => {})
    socket.on('data', (data) => {
      const text = String(data)
      if (mail !== undefined) {
        mail += text
        if (!mail.endsWith('\r\n.\r\n')) return
        mails.push(mail)
        mail = undefined
        answer(socket)
      } else if (/^DATA/i.test(text)) {
        mail = ''
        socket.write('354 go on\r\n')
      } else socket.write('250 well\r\n')
    })
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  test.after(() => server.close())
  return {
    server: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}`,
    mails,
    answerWith(next: typeof answer) {
      answer = next
    },
  }
}

test('a code comes by mail, and the flow says when the mail is slow or can not be sent', async (t) => {
  const box = await mailbox(t)
  const server = await testServer(t, { mail: { server: box.server, from: 'Vexlan <me@example.com>' } })
  const person = await accountPerson(t, server.address)
  await person.start('emailLogin')

  box.answerWith((socket) => void socket.write('550 not you\r\n'))
  assert.match(await refusalOf(person.typeEmail('ann@example.com')), /account_flow_delivery_unavailable/)
  const state = await person.restore()
  assert.equal(state.tag === 'pending' && state.flow.phase, 'email')

  let waiting: Socket | undefined
  box.answerWith((socket) => {
    waiting = socket
  })
  const slow = await person.typeEmail('ann@example.com')
  assert.equal(slow.phase, 'processing')
  waiting?.write('250 taken\r\n')
  let now = slow
  const flowSession = Handle.standing('AccountFlowSession')
  while (now.phase === 'processing')
    now = await person.call(resumeAccountFlow, { session: flowSession, ref: slow.ref })
  assert.equal(now.phase, 'code')
  await person.restore()
  const code = /Subject: Vexlan: (\d{6})/.exec(box.mails.at(-1) ?? '')?.[1] ?? ''
  assert((await person.submit(AccountFlowInput.of.submitCode({ code }))).auth)
})

test('while no mail can be sent, nobody can tell who would get one', async (t) => {
  const mail = { server: 'smtp://127.0.0.1:1', from: 'me@example.com' }
  const server = await testServer(t, { mail, accounts: ['ann@example.com'] })
  const answers = ['ann@example.com', 'eve@example.com'].map(async (email) => {
    const person = await accountPerson(t, server.address)
    await person.start('emailLogin')
    return refusalOf(person.typeEmail(email))
  })
  const refused = '503 account_flow_delivery_unavailable (code: feature_not_available)'
  assert.deepEqual(await Promise.all(answers), [refused, refused])
})

import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import '../../../tests/test_window.ts'

const { setAppLocale } = await import('../../l10n/l10n.ts')
const { PinEntry } = await import('./pin_entry.ts')
await setAppLocale('en')

type Refusal = { readonly message: string; readonly waitSeconds: number }

/** Somebody who types whole PINs, each with time for the last dot to be seen. */
function person(
  t: TestContext,
  { asksTwice = false, waitSeconds = 0, answer = (_: string): Refusal | undefined => undefined },
) {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const submitted: string[] = []
  const entry = new PinEntry({
    asksTwice,
    waitSeconds,
    submit: async (pin) => {
      submitted.push(pin)
      return answer(pin)
    },
  })
  const pass = async (ms: number) => {
    t.mock.timers.tick(ms)
    await new Promise(setImmediate)
  }
  const type = async (pin: string) => {
    for (const digit of pin) entry.type(digit)
    await pass(120)
  }
  return { entry, submitted, pass, type, sees: () => entry.state }
}

test('a new PIN is taken when it was typed alike twice, and begun anew when it was not', async (t) => {
  const { submitted, type, sees } = person(t, { asksTwice: true })
  await type('123456')
  assert.deepEqual([sees().isConfirming, sees().digits, submitted], [true, '', []])
  await type('123457')
  const { isConfirming, errorText, failedAttempts } = sees()
  assert.deepEqual([isConfirming, failedAttempts], [false, 1])
  assert.equal(errorText, 'The PINs do not match. Set it again.')
  await type('654321')
  await type('654321')
  assert.deepEqual(submitted, ['654321'])
})

test('from the third wrong PIN on the keys wait, each time five seconds longer', async (t) => {
  const { entry, submitted, pass, type, sees } = person(t, {
    answer: () => ({ message: 'Wrong.', waitSeconds: 0 }),
  })
  for (const pin of ['111111', '222222', '333333']) await type(pin)
  assert.equal(sees().errorText, 'Wrong. Please wait 15 seconds before trying again.')
  await pass(14_999)
  assert.equal(entry.type('1'), false)
  await pass(1)
  assert.equal(sees().errorText, 'Wrong.')
  await type('444444')
  assert.match(sees().errorText ?? '', /20 seconds/)
  assert.equal(submitted.length, 4)
})

test('a wait that the account is in holds on every page', async (t) => {
  const { entry, pass, type, sees } = person(t, {
    waitSeconds: 7,
    answer: () => ({ message: 'Wrong.', waitSeconds: 25 }),
  })
  assert.deepEqual([entry.type('1'), sees().errorText], [false, 'Please wait 7 seconds before trying again.'])
  await pass(7000)
  await type('111111')
  assert.match(sees().errorText ?? '', /25 seconds/)
})

test('keys that have nothing to do do nothing', async (t) => {
  const { entry, submitted, pass } = person(t, {})
  assert.equal(entry.delete(), false)
  for (const digit of '123456') assert.equal(entry.type(digit), true)
  assert.deepEqual([entry.type('7'), entry.delete(), entry.state.digits], [false, false, '123456'])
  entry.end()
  await pass(1000)
  assert.deepEqual(submitted, [], 'the page had gone')
})

import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { ExternalProgramGate } from './external_program_gate.ts'

mock.timers.enable({ apis: ['Date'] })
const page = { name: 'page' }
const other = { name: 'other' }
let inFront: object = page
let gate = new ExternalProgramGate<object>((each) => each === inFront)
beforeEach(() => {
  inFront = page
  gate = new ExternalProgramGate((each) => each === inFront)
})

const link = { url: 'foo:bar', isMainFrame: true, hasGesture: true }
/** What becomes of a navigation: its kind, with the reason of a refusal or whether the request is wanted. */
function outcome(navigation: Partial<typeof link>, from = page): string {
  const decision = gate.decide({ ...link, ...navigation }, from)
  if (decision.kind === 'asked') return decision.request.isWanted ? 'asked' : 'asked unwanted'
  return decision.kind === 'refused' ? decision.reason : decision.kind
}

test('only addresses of other programs may be asked about', () => {
  const outcomes = {
    'https://a.test/': 'browser',
    'Moz-Extension://a/': 'browser',
    [`https://a.test/${'x'.repeat(100_000)}`]: 'browser',
    'intent:x': 'unsafeScheme',
    'VBScript:x': 'unsafeScheme',
    '': 'invalidUri',
    'no-scheme': 'missingScheme',
    'foo:a\nb': 'controlCharacter',
    [`foo:${'x'.repeat(16_382)}`]: 'requestTooLong',
    [`foo:${'x'.repeat(16_381)}`]: 'asked',
  }
  assert.deepEqual(Object.fromEntries(Object.keys(outcomes).map((url) => [url, outcome({ url })])), outcomes)
})

test('a page asks once for each thing the person does, and only from in front', () => {
  assert.equal(outcome({ hasGesture: false }), 'missingActivation')
  assert.equal(outcome({ isMainFrame: false }), 'subframe')
  assert.equal(outcome({}, other), 'inactiveSource')
  assert.equal(outcome({}), 'asked')
  assert.equal(outcome({}), 'confirmationAlreadyVisible')
  gate.noteClick(page, 'foo:other')
  assert.equal(outcome({}), 'confirmationAlreadyVisible')
  assert.equal(outcome({ url: 'foo:other' }), 'asked')
  assert.equal(gate.request?.url, 'foo:other')
  mock.timers.tick(15_000)
  assert.equal(gate.request, undefined)
  assert.equal(outcome({}), 'asked')
})

test('a click on a link lets the page follow it a moment later, once', () => {
  gate.noteClick(page, 'foo:bar')
  assert.equal(outcome({ hasGesture: false, url: 'foo:other' }), 'missingActivation')
  assert.equal(outcome({ hasGesture: false }), 'asked unwanted')
  mock.timers.tick(5000)
  assert.equal(outcome({ hasGesture: false }), 'missingActivation')
  gate.noteClick(page, 'foo:bar')
  mock.timers.tick(5000)
  assert.equal(outcome({ hasGesture: false }), 'missingActivation', 'the click was too long ago')
})

test('a request opens its program at most once, and never after its page has gone', () => {
  const ask = () => {
    const decision = gate.decide(link, page)
    assert.equal(decision.kind, 'asked')
    return (decision as Extract<typeof decision, { kind: 'asked' }>).request
  }
  const first = ask()
  assert.deepEqual([gate.release(first), gate.release(first)], [true, false])
  const second = ask()
  gate.forgetPage(other)
  assert.equal(gate.request, second)
  gate.forgetPage(page)
  assert.equal(gate.release(second), false)
  const third = ask()
  inFront = other
  assert.equal(gate.release(third), false)
})

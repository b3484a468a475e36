import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { type GlassModalPresentation, GlassModalStack, type OverlayRequest } from './overlay_stack.ts'

/** A stack without a screen: what its callers heard, and time that passes when the test says so. */
function testStack(context: TestContext) {
  context.mock.timers.enable({ apis: ['setTimeout'] })
  const stack = new GlassModalStack()
  const heard: string[] = []
  return {
    stack,
    open(name: string, request: Partial<OverlayRequest<string>> = {}) {
      const outcome = stack.present<string>({ id: name, render: () => name, ...request })
      void outcome.then(({ value, reason }) => heard.push(`${name}: ${value} (${reason})`))
    },
    async pass(durationMs: number) {
      context.mock.timers.tick(durationMs)
      await new Promise(setImmediate)
    },
    summary: () => ({
      open: stack.entries.map(({ id, closing }) => (closing ? `(${id})` : id)).join(' '),
      heard,
    }),
  }
}

test('Back closes only the top overlay, and twice in a row two of them', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  assert.equal(stack.handleBack(), false)
  open('list')
  open('sheet')
  open('question')
  stack.handleBack()
  stack.handleBack()
  assert.equal(summary().open, 'list (sheet) (question)')
  await pass(150)
  assert.deepEqual(summary(), {
    open: 'list',
    heard: ['question: undefined (user)', 'sheet: undefined (user)'],
  })
})

test('a press too many while the last overlay fades never reaches the screen below', (context) => {
  const { stack, open } = testStack(context)
  open('question')
  assert.deepEqual([stack.handleBack(), stack.handleBack()], [true, true])
})

test('Back runs what the overlay wants in its place, the latest wish first', (context) => {
  const { stack, open, summary } = testStack(context)
  const ran: string[] = []
  open('question')
  const content = stack.entries[0]?.content
  content?.registerBackHandler(() => ran.push('sheet'))
  const removeSearch = content?.registerBackHandler(() => ran.push('search'))
  stack.handleBack()
  removeSearch?.()
  stack.handleBack()
  open('menu', { onBack: () => ran.push('menu') })
  stack.handleBack()
  open('consent', { dismissible: false })
  const wasTaken = stack.handleBack()
  assert.deepEqual(
    { ran, wasTaken, open: summary().open },
    { ran: ['search', 'sheet', 'menu'], wasTaken: true, open: 'question menu consent' },
  )
})

test('pages make way with all that lies on them, but not over a question or what somebody has typed', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  open('chat', { presentation: 'panel' })
  stack.leavePages()
  assert.deepEqual([stack.hasPage, summary().open], [false, 'chat'])
  open('learning', { presentation: 'page' })
  open('editor', { presentation: 'dialogPage' })
  open('menu', { presentation: 'fullScreen' })
  let asked = 0
  const stopAsking = stack.entries[2]?.content.registerBackHandler(() => asked++, { asksFirst: true })
  stack.leavePages()
  stopAsking?.()
  assert.deepEqual([stack.hasPage, asked, summary().open], [true, 1, 'chat learning editor'])
  open('question')
  stack.leavePages()
  assert.equal(summary().open, 'chat learning editor question')
  stack.dismiss('question')
  stack.leavePages()
  assert.equal(stack.hasPage, false)
  await pass(500)
  assert.equal(summary().open, 'chat')
})

test('everything makes way for the screen below, except for a question, and a form once somebody types in it', (context) => {
  const { stack, open, summary } = testStack(context)
  const waysMade = () => [stack.makeWay(), summary().open]
  open('form', { presentation: 'fullScreen' })
  open('menu', { presentation: 'fullScreen' })
  assert.deepEqual(waysMade(), [true, ''])
  open('form', { presentation: 'fullScreen' })
  stack.entries[0]?.content.holdKeys()
  open('menu', { presentation: 'fullScreen' })
  assert.deepEqual(waysMade(), [false, 'form'])
  stack.dismiss('form')
  open('question')
  assert.deepEqual(waysMade(), [false, 'question'])
})

test('the first close decides the result, and it comes when the overlay has gone', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  open('question')
  stack.close('question', 'yes')
  stack.close('question', 'no', 'user')
  await pass(149)
  assert.deepEqual(summary(), { open: '(question)', heard: [] })
  stack.dismiss('question', { value: 'perhaps' })
  await pass(1)
  assert.deepEqual(summary(), { open: '', heard: ['question: yes (programmatic)'] })
})

const waysOut: [GlassModalPresentation, resultAfterMs: number, goneAfterMs: number][] = [
  ['panel', 150, 150],
  ['fullScreen', 0, 0],
  ['fullScreenHorizontalSlide', 350, 350],
  ['page', 0, 500],
]
for (const [presentation, resultAfterMs, goneAfterMs] of waysOut) {
  test(`${presentation}: result after ${resultAfterMs} ms, gone after ${goneAfterMs} ms`, async (context) => {
    const { stack, open, pass, summary } = testStack(context)
    const seen: Record<string, number> = {}
    open('one', { presentation })
    stack.close('one')
    for (let passedMs = 0; passedMs <= 500; passedMs += 50) {
      await pass(passedMs === 0 ? 0 : 50)
      if (summary().heard.length > 0) seen.result ??= passedMs
      if (summary().open === '') seen.gone ??= passedMs
    }
    assert.deepEqual(seen, { result: resultAfterMs, gone: goneAfterMs })
  })
}

test('opening an open overlay again changes it in place, and both callers get the result', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  open('form')
  open('above')
  open('form', { render: () => 'changed', barrierColour: 'red' })
  const [form] = stack.entries
  assert.deepEqual(
    [summary().open, form?.render(form.content), form?.barrierColour],
    ['form above', 'changed', 'red'],
  )
  stack.close('form', 'done')
  await pass(150)
  assert.deepEqual(summary(), {
    open: 'above',
    heard: ['form: done (programmatic)', 'form: done (programmatic)'],
  })
})

test('an overlay opened again on its way out is a new one that outlives the old one’s end', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  open('form')
  const layer = stack.entries[0]?.layerKey
  stack.close('form', 'old')
  await pass(100)
  open('form')
  await pass(1000)
  assert.deepEqual(summary(), { open: 'form', heard: ['form: old (programmatic)'] })
  assert.equal(stack.entries[0]?.layerKey, layer)
})

test('content that leaves by itself answers once it is gone, and also when it is taken away on the way', async (context) => {
  const { stack, open, pass, summary } = testStack(context)
  for (const name of ['sheet', 'menu']) open(name, { presentation: 'fullScreen' })
  const [end] = stack.entries.map(({ content }) => content.leave('chosen' as never, 'user'))
  await pass(1000)
  assert.deepEqual(summary(), { open: '(sheet) (menu)', heard: [] })
  end?.()
  stack.dismiss('menu')
  await pass(0)
  assert.deepEqual(summary(), { open: '', heard: ['sheet: chosen (user)', 'menu: chosen (user)'] })
})

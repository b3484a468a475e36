import assert from 'node:assert/strict'
import { test } from 'node:test'
import { runMenuAction } from './run_menu_action.ts'

test('an action that fails, at once or later, is logged with the entry it belongs to', async (context) => {
  const { mock } = context.mock.method(console, 'error', () => {})
  const fail = () => {
    throw new Error('no disk')
  }
  await runMenuAction(fail, 'VexlanGlassMenu item "save"')
  await runMenuAction(async () => fail(), 'VexlanGlassMenu footer action "tabs"')
  const logged = mock.calls.map(({ arguments: [line] }) => /while handling \w+ [\w ]+"\w+"/.exec(line)?.[0])
  assert.deepEqual(logged, [
    'while handling VexlanGlassMenu item "save"',
    'while handling VexlanGlassMenu footer action "tabs"',
  ])
})

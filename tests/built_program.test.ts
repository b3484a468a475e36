import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { test } from 'node:test'
import { builtProgram } from '../scripts/program.ts'
import { newProfile } from './test_browser.ts'

test('the browser starts from the program that was built of it, and what fails there is named by our sources', async () => {
  const program = builtProgram()
  assert.ok(program)
  const profile = newProfile()
  const picture = join(profile, 'window.png')
  const run = (...args: readonly string[]) =>
    spawn(process.execPath, args, { stdio: ['ignore', 'inherit', 'pipe'] })

  const browser = run(
    'scripts/start.mjs',
    'scripts/start.ts',
    '--headless',
    '--profile',
    profile,
    '--screenshot',
    picture,
  )
  assert.deepEqual(await once(browser, 'exit'), [0, null])
  assert.ok(statSync(picture).size > 1000)

  // It refuses to run without a thread of its own.
  const core = run('--enable-source-maps', join(dirname(program), 'core.js'))
  assert.match(await text(core.stderr), /\/core\/main\.ts:\d+/)

  // A package that is loaded later is asked for its functions by name.
  const read = (file: string) => readFileSync(join(dirname(program), file), 'utf8')
  for (const [, later = ''] of read('core.js').matchAll(/\bimport\("(\.\/[^"]+)"\)/g))
    assert.doesNotMatch(read(later), /export default require_/, later)
})

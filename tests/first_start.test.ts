import assert from 'node:assert/strict'
import { execFile } from 'node:child_process'
import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { test } from 'node:test'
import { promisify } from 'node:util'
import { newProfile } from './test_browser.ts'

/** As the real one it takes away what is there, and ends badly when somebody else puts something there meanwhile. */
const npm = `#!/bin/sh
rm -rf node_modules && mkdir node_modules && sleep 1 && rmdir node_modules && mkdir -p node_modules/.bin &&
ln -s '${process.execPath}' node_modules/.bin/node`

test('two programs that are started together in a fresh copy install its packages once', async () => {
  const project = newProfile()
  const start = join(project, 'scripts', 'start.mjs')
  cpSync('scripts/start.mjs', start)
  writeFileSync(join(project, 'package-lock.json'), '{}')
  writeFileSync(join(project, 'say.mjs'), 'console.log(process.argv[2])')
  mkdirSync(join(project, 'programs'))
  writeFileSync(join(project, 'programs', 'npm'), npm, { mode: 0o755 })

  const PATH = join(project, 'programs') + delimiter + process.env.PATH
  const say = async (word: string) => {
    const { stdout } = await promisify(execFile)(process.execPath, [start, 'say.mjs', word], {
      env: { ...process.env, PATH },
    })
    return stdout.replace('Installing packages …\n', '- ')
  }
  const said = await Promise.all(['browser', 'server'].map(say))
  assert.deepEqual(said.map((text) => text.replace('- ', '')).sort(), ['browser\n', 'server\n'])
  assert.equal(said.filter((text) => text.startsWith('- ')).length, 1)

  // One that was killed in the middle holds nobody up.
  writeFileSync(join(project, 'package-lock.json'), '{ }')
  writeFileSync(join(project, '.build', 'installing'), String(2 ** 30))
  assert.equal(await say('again'), '- again\n')
})

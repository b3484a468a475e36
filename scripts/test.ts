import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { buildWindowIfChanged } from './build.ts'
import { installChromium } from './install_chromium.ts'

/** Everything that must hold before a change lands. Names of files given run only those. */
const project = fileURLToPath(new URL('..', import.meta.url))
process.chdir(project)
const chosen = process.argv.slice(2)

if (chosen.length === 0) {
  run('biome', 'check', '--error-on-warnings', '.')
  for (const part of ['tsconfig.json', 'tsconfig.node.json', 'tsconfig.tests.json']) run('tsc', '-p', part)
}
installChromium()
await buildWindowIfChanged()

const files =
  chosen.length > 0 ? chosen : globSync('{app,core,engine,host,protocol,server,tests}/**/*.test.{ts,tsx}')
run('node', '--import', './tests/window_sources.ts', '--test', ...files)

function run(program: string, ...args: string[]): void {
  const { status } = spawnSync(`node_modules/.bin/${program}`, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}

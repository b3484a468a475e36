import { spawnSync } from 'node:child_process'
import { globSync, mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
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
// Each test of the real browser keeps two cores busy; more of them at once only wait for each other.
const atOnce = Math.max(1, Math.floor(availableParallelism() / 2))
// Whatever tests leave behind goes with it.
process.env.TMPDIR = mkdtempSync(join(tmpdir(), 'tests-'))
process.on('exit', () =>
  rmSync(process.env.TMPDIR as string, { recursive: true, force: true, maxRetries: 3 }),
)
const late = process.env.LATE_ANSWERS_MS ? ['--import', './tests/late_answers.ts'] : []
run(
  'node',
  '--import',
  './tests/window_sources.ts',
  ...late,
  '--test',
  `--test-concurrency=${atOnce}`,
  ...files,
)

function run(program: string, ...args: string[]): void {
  const { status } = spawnSync(`node_modules/.bin/${program}`, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}

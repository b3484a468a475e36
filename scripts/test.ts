import { spawnSync } from 'node:child_process'
import { globSync, mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join, normalize } from 'node:path'
import { run as runTests } from 'node:test'
import { spec } from 'node:test/reporters'
import { fileURLToPath } from 'node:url'
import { buildWindowIfChanged } from './build.ts'
import { installChromium } from './install_chromium.ts'

/** Everything that must hold before a change lands. Names of files given run only those. */
const project = fileURLToPath(new URL('..', import.meta.url))
process.chdir(project)
const chosen = process.argv.slice(2)

/** Those that take longest, the first one most. They begin first, so that none of them runs on alone at the end. */
const longest = [
  'tests/ai_chat.test.ts',
  'tests/downloads.test.ts',
  'tests/page_lifecycle.test.ts',
  'tests/ai_settings.test.ts',
  'server/sync/sync.test.ts',
  'tests/settings.test.ts',
  'tests/omnibox.test.ts',
  'tests/adaptation.test.ts',
  'tests/account.test.ts',
  'tests/page_prompts_on_screen.test.ts',
  'tests/pdf_viewer.test.ts',
  'tests/browser_menus.test.ts',
  'tests/overview.test.ts',
  'tests/agent_tasks.test.ts',
  'tests/first_run.test.ts',
  'tests/notebooks.test.ts',
  'tests/sync.test.ts',
  'core/account/account.test.ts',
]

if (chosen.length === 0) {
  run('biome', 'check', '--error-on-warnings', '.')
  for (const part of ['tsconfig.json', 'tsconfig.node.json', 'tsconfig.tests.json']) run('tsc', '-p', part)
}
installChromium()
await buildWindowIfChanged()

// Whatever tests leave behind goes with it.
process.env.TMPDIR = mkdtempSync(join(tmpdir(), 'tests-'))
process.on('exit', () =>
  rmSync(process.env.TMPDIR as string, { recursive: true, force: true, maxRetries: 3 }),
)
if (chosen.length === 0) await (await import('../tests/test_browser.ts')).keepFirstStart()
const late = process.env.LATE_ANSWERS_MS ? ['--import', './tests/late_answers.ts'] : []
runTests({
  files: chosen.length > 0 ? chosen : inOrder(),
  execArgv: ['--import', './tests/window_sources.ts', ...late],
  // Each test of the real browser keeps two cores busy; more of them at once only wait for each other.
  concurrency: Math.max(1, Math.floor(availableParallelism() / 2)),
})
  .on('test:fail', ({ todo }) => {
    if (todo === undefined || todo === false) process.exitCode = 1
  })
  .compose(spec)
  .pipe(process.stdout)

/** Those of the real browser come before the many short ones, which fill the gaps at the end. */
function inOrder(): string[] {
  const inBrowser = globSync('tests/*.test.ts')
  const others = globSync('{app,core,engine,host,protocol,server}/**/*.test.{ts,tsx}')
  return [...new Set([...longest.map(normalize), ...inBrowser, ...others])]
}

function run(program: string, ...args: string[]): void {
  const { status } = spawnSync(`node_modules/.bin/${program}`, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}

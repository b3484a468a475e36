import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { globSync, mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join, normalize, relative } from 'node:path'
import { Readable } from 'node:stream'
import { type EventData, run as runTests } from 'node:test'
import { spec } from 'node:test/reporters'
import { fileURLToPath } from 'node:url'
import { inspect } from 'node:util'
import { buildWindowIfChanged } from './build.ts'
import { buildGallery } from './gallery_server.ts'
import { installChromium } from './install_chromium.ts'
import { buildProgramIfChanged } from './program.ts'

/**
 * Everything that must hold before a change lands. Files given run only those, and words beside them only the tests of
 * which they are in the name.
 */
const project = fileURLToPath(new URL('..', import.meta.url))
process.chdir(project)
const words = process.argv.slice(2)
const files = words.filter((word) => /\.test\.tsx?$/.test(word))
const chosen = files.length > 0 ? files : words
const testNamePatterns = words.filter((word) => !chosen.includes(word))

/** Those that take longest, the first one most. They begin first, so that none of them runs on alone at the end. */
const longest = [
  'tests/telemetry.test.ts',
  'tests/pdf_viewer.test.ts',
  'tests/downloads.test.ts',
  'tests/settings.test.ts',
  'tests/omnibox.test.ts',
  'tests/ai_chat.test.ts',
  'tests/extensions_on_screen.test.ts',
  'tests/adaptation.test.ts',
  'tests/sync.test.ts',
  'tests/overview.test.ts',
  'tests/userscripts.test.ts',
  'tests/account.test.ts',
  'tests/page_lifecycle.test.ts',
  'tests/tabs.test.ts',
  'tests/scene.test.ts',
  'tests/ai_settings.test.ts',
  'tests/page_prompts_on_screen.test.ts',
  'tests/agent_tasks.test.ts',
  'tests/saved_page.test.ts',
  'tests/reader.test.ts',
  'server/program/run_server.test.ts',
  'server/sync/sync.test.ts',
  'core/sync/sync_runs.test.ts',
  'core/rescue/rescue.test.ts',
  'core/account/account.test.ts',
]

const parts = ['tsconfig.json', 'tsconfig.node.json', 'tsconfig.tests.json']
const checks =
  chosen.length > 0
    ? []
    : [holds('biome', 'check', '--error-on-warnings', '.'), ...parts.map((part) => holds('tsc', '-p', part))]
installChromium()
await buildWindowIfChanged()
await buildProgramIfChanged()

// Whatever tests leave behind goes with it.
process.env.TMPDIR = mkdtempSync(join(tmpdir(), 'tests-'))
// What tests delete is not for the trash of whoever runs them.
process.env.XDG_DATA_HOME = join(process.env.TMPDIR, 'data')
process.on('exit', () =>
  rmSync(process.env.TMPDIR as string, { recursive: true, force: true, maxRetries: 3 }),
)
// Who names files sits in front of them and wants to know.
if (chosen.length > 0) process.env.TEST_PATIENCE_MS ??= '15000'
// Every file is a process of its own, and most of them load the same sources.
process.env.NODE_COMPILE_CACHE = join(project, '.build', 'compiled')
if (chosen.length === 0) {
  process.env.VEXLAN_TEST_GALLERY = join(process.env.TMPDIR, 'gallery')
  const { keepFirstStart } = await import('../tests/test_browser.ts')
  await Promise.all([buildGallery(process.env.VEXLAN_TEST_GALLERY), keepFirstStart()])
}
if ((await Promise.all(checks)).includes(false)) process.exit(1)
const late = process.env.LATE_ANSWERS_MS ? ['--import', './tests/late_answers.ts'] : []
/** By file, for the list above. */
const seconds = new Map<string, number>()
let hasFound = false
const note = ({ name, file = '', nesting, details }: EventData.TestPass | EventData.TestFail) => {
  // A file in which no test has such a name passes as a whole.
  if (!chosen.includes(name)) hasFound = true
  if (nesting === 0) seconds.set(file, (seconds.get(file) ?? 0) + details.duration_ms / 1000)
}
let failures: string[] = []
/** The first failures of files that were tried again and held. */
let doubtful: readonly string[] = []
const failedFiles = new Set<string>()
const keepFailure = ({ name, file = '', details: { error } }: EventData.TestFail) => {
  failedFiles.add(relative(project, file))
  // A test whose inner one has failed says nothing of its own.
  if (!('failureType' in error) || error.failureType !== 'subtestsFailed')
    failures.push(`✖ ${name}\n  ${relative(project, file)}\n${inspect(error.cause ?? error)}`)
}
process.on('exit', () => {
  if (testNamePatterns.length > 0 && !hasFound && !process.exitCode) {
    console.error('No test has these words in its name.')
    process.exitCode = 1
  }
  if (chosen.length > 0) return
  const slowest = [...seconds].sort(([, one], [, other]) => other - one).slice(0, longest.length)
  console.log('\nThe longest files, in seconds:')
  for (const [file, time] of slowest)
    console.log(`${time.toFixed(0).padStart(5)}  ${relative(project, file)}`)
  // Once more where a long log is read first.
  if (failures.length > 0) console.log(`\n${failures.join('\n\n')}`)
  if (doubtful.length > 0)
    console.log(`\nThese failed first and held when their files ran alone:\n\n${doubtful.join('\n\n')}`)
})
/** Each test of the real browser keeps about two cores busy: more of them at once only wait for each other. */
const coresOfTest = 2

const isInBrowser = (file: string) => normalize(file).startsWith(normalize('tests/'))

/** More of them is no chance. */
const mostDoubtful = 3
/** Several times what the longest takes on a busy machine: a file that hangs ends too. */
const fileLimitMs = 600_000

/** First those of the real browser, then the many short ones. */
async function* runAll() {
  const files = chosen.length > 0 ? chosen : inOrder()
  yield* runInParts(files, availableParallelism())
  if (chosen.length > 0 || failedFiles.size === 0 || failedFiles.size > mostDoubtful) return
  // Eight browsers at once meet what none meets alone. Whoever reads the log is told.
  const first = failures
  failures = []
  process.exitCode = 0
  yield* runInParts([...failedFiles], 1)
  if (failures.length === 0) doubtful = first
}

async function* runInParts(files: readonly string[], cores: number) {
  for (const [part, concurrency] of [
    [files.filter(isInBrowser), Math.max(1, Math.floor(cores / coresOfTest))],
    [files.filter((file) => !isInBrowser(file)), cores],
  ] as const) {
    if (part.length === 0) continue
    const execArgv = ['--import', './tests/window_sources.ts', ...late]
    const running = runTests({ files: part, execArgv, concurrency, testNamePatterns, timeout: fileLimitMs })
      .on('test:pass', note)
      .on('test:fail', note)
      .on('test:fail', (failure) => {
        if (failure.todo !== undefined && failure.todo !== false) return
        keepFailure(failure)
        process.exitCode = 1
      })
    yield* running
  }
}
Readable.from(runAll()).compose(spec).pipe(process.stdout)

function inOrder(): string[] {
  const inBrowser = globSync('tests/*.test.ts')
  const others = globSync('{app,core,engine,host,network,protocol,server}/**/*.test.{ts,tsx}')
  return [...new Set([...longest.map(normalize), ...inBrowser, ...others])]
}

/** Whether one of our tools finds nothing wrong. */
async function holds(tool: string, ...args: string[]): Promise<boolean> {
  const options = { stdio: 'inherit', shell: process.platform === 'win32' } as const
  const [status] = await once(spawn(join('node_modules', '.bin', tool), args, options), 'exit')
  return status === 0
}

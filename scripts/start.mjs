// Plain JavaScript: the first start may run on an older Node.js than the one that the packages bring.
import { spawnSync } from 'node:child_process'
import { linkSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import module from 'node:module'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const project = fileURLToPath(new URL('..', import.meta.url))
const [script, ...args] = process.argv.slice(2)
const longestTurnMs = 15 * 60_000

installPackages()
const program = join(project, 'node_modules', '.bin', 'node')
if (process.versions.node.split('.')[0] >= 26) {
  // Our sources are compiled once, not at every start.
  module.enableCompileCache(join(project, '.build', 'compiled'))
  process.argv.splice(1, 2, join(project, script))
  await import(new URL(`../${script}`, import.meta.url).href)
} else {
  const { status } = spawnSync(program, [join(project, script), ...args], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  process.exit(status ?? 1)
}

/** Of several that begin together one installs, and the others wait for it: each would take away what another puts there. */
function installPackages() {
  const wanted = readFileSync(join(project, 'package-lock.json'), 'utf8')
  const stamp = join(project, 'node_modules', '.installed-lock.json')
  const isDone = () => wanted === readOr(stamp, '')
  if (isDone()) return
  const release = takeTurn(join(project, '.build', 'installing'))
  let status = 0
  if (!isDone()) {
    console.log('Installing packages …')
    const npm = spawnSync('npm', ['ci', '--include=dev', '--loglevel=error'], {
      cwd: project,
      stdio: ['ignore', 'ignore', 'inherit'],
      shell: process.platform === 'win32',
    })
    status = npm.status ?? 1
    if (status === 0) writeFileSync(stamp, wanted)
  }
  release()
  if (status !== 0) process.exit(status)
}

/** Waits until nobody else has it. One that was killed, or whose number is another program's by now, has it no more. */
function takeTurn(file) {
  const own = `${file}.${process.pid}`
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(own, String(process.pid))
  for (;;) {
    try {
      // Unlike a new file, a link is there with its content.
      linkSync(own, file)
      rmSync(own)
      return () => rmSync(file, { force: true })
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
    if (isRunning(Number(readOr(file, process.pid))) && ageMs(file) < longestTurnMs) sleep(200)
    else rmSync(file, { force: true })
  }
}

function isRunning(processId) {
  try {
    return process.kill(processId, 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

function ageMs(file) {
  return Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Date.now())
}

function sleep(durationMs) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, durationMs)
}

function readOr(path, otherwise) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return otherwise
  }
}

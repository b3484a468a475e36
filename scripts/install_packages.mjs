// Plain JavaScript: see start.mjs.
import { spawnSync } from 'node:child_process'
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'

const longestTurnMs = 15 * 60_000

/** Where an address leads nowhere, or only its answer never comes. */
const offline = /\b(ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|ETIMEDOUT|ERR_SOCKET_TIMEOUT)\b/

/**
 * Answers why the packages can't be installed, in a sentence for a person. Of several that begin together one installs,
 * and the others wait for it: each would take away what another puts there.
 */
export function installPackages(project, program) {
  const wanted = readFileSync(join(project, 'package-lock.json'), 'utf8')
  const stamp = join(project, 'node_modules', '.installed-lock.json')
  const isDone = () => wanted === readOr(stamp, '')
  if (isDone()) return undefined
  const release = takeTurn(join(project, '.build', 'installing'))
  try {
    if (isDone()) return undefined
    console.log('Installing packages …')
    // Until they are whole again, and not written over: a copy of the folder may share the file.
    rmSync(stamp, { force: true })
    const failure = runNpm(project) ?? tryProgram(program)
    if (!failure) writeFileSync(stamp, wanted)
    return failure
  } finally {
    release()
  }
}

function runNpm(project) {
  // What is whole only changes where it differs, and stays as it was when that fails, such as without a network.
  const isWhole = existsSync(join(project, 'node_modules', '.package-lock.json'))
  const command = isWhole ? ['install', '--no-save', '--no-audit', '--no-fund'] : ['ci']
  // By itself it would ask again for more than a minute where nobody can answer.
  const patience = ['--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=2000']
  // Nothing of what they would run is needed, and it would run on the Node.js that is tried only afterwards.
  const { status, stderr, error } = spawnSync(
    'npm',
    [...command, '--include=dev', '--ignore-scripts', '--loglevel=error', ...patience],
    {
      cwd: project,
      stdio: ['ignore', 'ignore', 'pipe'],
      encoding: 'utf8',
      shell: process.platform === 'win32',
    },
  )
  if (status === 0) {
    if (process.platform === 'win32') hideProgram(project)
    else linkProgram(project)
    return undefined
  }
  if (error)
    return `The packages can't be installed: npm, which comes with Node.js, doesn't start (${error.code}).`
  if (offline.test(stderr)) return "The packages can't be fetched: is this computer online?"
  return `The packages can't be installed.\n${stderr.trim()}`
}

/** npm would start us with it, and Windows lets nobody replace a program that runs: no update could be installed. */
function hideProgram(project) {
  for (const name of ['node', 'node.cmd', 'node.ps1'])
    rmSync(join(project, 'node_modules', '.bin', name), { force: true })
}

/** Debian's npm makes no link to the program of an optional package. */
function linkProgram(project) {
  const packages = join(project, 'node_modules')
  const link = join(packages, '.bin', 'node')
  const name = readdirSync(packages).find((each) => /^node-(bin-)?(darwin|linux)-/.test(each))
  if (name && !existsSync(link)) symlinkSync(join('..', name, 'bin', 'node'), link)
}

/** What the packages bring was made for usual systems. Some lack a library of it, and some have other ones. */
function tryProgram(program) {
  if (!existsSync(program)) return undefined
  const { status, stderr, error } = spawnSync(program, ['--version'], { encoding: 'utf8' })
  if (status === 0) return undefined
  // Else npm would find it before the person's own.
  rmSync(program)
  if (isNewEnough()) return undefined
  const reason = stderr?.trim() || error?.message
  if (/libatomic/.test(reason)) {
    return 'Node.js needs the library libatomic. Install it, on Debian and Ubuntu with:\n\n  sudo apt-get install libatomic1'
  }
  return `The Node.js that comes with the packages doesn't run here. ${ownNeeded}\n${reason}`
}

export const ownNeeded = 'Install Node.js 26 or later from https://nodejs.org and start again.'

export function isNewEnough() {
  return Number(process.versions.node.split('.')[0]) >= 26
}

/** Waits until nobody else has it. One that was killed, or whose number is another program's by now, has it no more. */
export function takeTurn(file) {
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

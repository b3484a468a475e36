// Plain JavaScript: the first start may run on an older Node.js than the one that the packages bring.
import { spawnSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import module from 'node:module'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const project = fileURLToPath(new URL('..', import.meta.url))
const [script, ...args] = process.argv.slice(2)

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

function installPackages() {
  const wanted = readFileSync(join(project, 'package-lock.json'), 'utf8')
  const stamp = join(project, 'node_modules', '.installed-lock.json')
  if (wanted === readOr(stamp, '')) return
  console.log('Installing packages …')
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--loglevel=error'], {
    cwd: project,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
  writeFileSync(stamp, wanted)
}

function readOr(path, otherwise) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return otherwise
  }
}

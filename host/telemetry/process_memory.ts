import { execFile } from 'node:child_process'
import { readdir, readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

/** Of a process and all that it has started, in bytes. On Linux what they share counts once. */
export async function memoryWithChildren(root: number): Promise<number> {
  if (process.platform === 'linux') return sharesOnLinux(root)
  if (process.platform === 'win32') return process.memoryUsage.rss()
  const { stdout } = await promisify(execFile)('ps', ['-axo', 'pid=,ppid=,rss='])
  const rows = stdout
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number))
  const parents = new Map(rows.map(([id = 0, parent = 0]) => [id, parent]))
  return 1024 * rows.reduce((sum, [id = 0, , rss = 0]) => (isBelow(root, id, parents) ? sum + rss : sum), 0)
}

async function sharesOnLinux(root: number): Promise<number> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number)
  const parents = new Map(
    await Promise.all(
      ids.map(async (id) => [id, Number(/\) . (\d+)/.exec(await read(`/proc/${id}/stat`))?.[1])] as const),
    ),
  )
  const shares = await Promise.all(
    ids
      .filter((id) => isBelow(root, id, parents))
      .map(async (id) => Number(/^Pss: +(\d+)/m.exec(await read(`/proc/${id}/smaps_rollup`))?.[1] ?? 0)),
  )
  return 1024 * shares.reduce((sum, share) => sum + share, 0)
}

function isBelow(root: number, id: number | undefined, parents: ReadonlyMap<number, number>): boolean {
  return id === root || (!!id && isBelow(root, parents.get(id), parents))
}

/** Nothing of a process that has ended. */
function read(path: string): Promise<string> {
  return readFile(path, 'utf8').catch(() => '')
}

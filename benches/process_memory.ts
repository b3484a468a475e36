import { readdirSync, readFileSync } from 'node:fs'

/** Of a process with all that it has started. What they share counts once. */
export async function memoryOf(processId: number): Promise<number> {
  // What only the start needed goes.
  await new Promise((resolve) => setTimeout(resolve, 5000))
  const parents = new Map(
    readdirSync('/proc')
      .filter((name) => /^\d+$/.test(name))
      .map((name) => [Number(name), Number(/\) . (\d+)/.exec(read(`/proc/${name}/stat`))?.[1])]),
  )
  const isOfIt = (id: number | undefined): boolean => id === processId || (!!id && isOfIt(parents.get(id)))
  const shares = [...parents.keys()]
    .filter(isOfIt)
    .map((id) => Number(/Pss: +(\d+)/.exec(read(`/proc/${id}/smaps_rollup`))?.[1] ?? 0))
  return shares.reduce((sum, share) => sum + share, 0) * 1024
}

/** Nothing of a process that has ended. */
function read(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}

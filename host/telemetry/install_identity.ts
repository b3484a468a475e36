import { randomBytes } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

/** Tells the reports of one installation from those of others. Made with the first one; without a disk there is none. */
export async function readInstallId(file: string): Promise<string | undefined> {
  const known = (await readFile(file, 'utf8').catch(() => '')).trim()
  if (/^[0-9a-f]{32}$/.test(known)) return known
  const made = randomBytes(16).toString('hex')
  try {
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, `${made}\n`, { flush: true })
    return made
  } catch {
    return undefined
  }
}

import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** All below the folder in which one of the texts stands. */
export function filesWith(folder: string, texts: readonly string[]): string[] {
  const searched = texts.flatMap((text) => [Buffer.from(text), Buffer.from(text, 'utf16le')])
  const paths = (readdirSync(folder, { recursive: true }) as string[]).map((name) => join(folder, name))
  return paths.filter((path) => {
    const content = statSync(path, { throwIfNoEntry: false })?.isFile() && readFileSync(path)
    return content && searched.some((text) => content.includes(text))
  })
}

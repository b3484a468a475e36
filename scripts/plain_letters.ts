import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Plugin } from 'esbuild'

/**
 * A single Chinese letter in a file, and each letter of it takes twice the room for as long as the browser runs. The
 * builder writes such letters as numbers where they stand in strings, but not in patterns. What is escaped already stays
 * one letter.
 */
export function inPlainLetters(source: string): string {
  return source.replace(/String\.raw`[^`]*`|\\?[\u0080-\uffff]|\\./g, (found) => {
    const code = found.charCodeAt(found.length - 1)
    return code < 0x80 ? found : `\\u${code.toString(16).padStart(4, '0')}`
  })
}

/** Not for files with elements: there, a letter in a text is no part of a string. */
export const plainLetters: Plugin = {
  name: 'plain letters',
  setup({ onLoad }) {
    onLoad({ filter: /\.(ts|m?js)$/ }, async ({ path }) => ({
      contents: inPlainLetters(await readFile(path, 'utf8')),
      loader: extname(path) === '.ts' ? 'ts' : 'js',
    }))
  },
}

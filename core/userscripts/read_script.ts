import { createHash } from 'node:crypto'
import { compileFunction } from 'node:vm'
import { PluginError } from '../../protocol/errors.ts'
import { fail } from '../runtime/answers.ts'
import { parseHeader, type ScriptHeader } from './header.ts'
import { readSites, type ScriptSites } from './patterns.ts'
import { isTamperProof } from './remote_files.ts'

export interface ReadScript {
  readonly header: ScriptHeader
  readonly sites: ScriptSites
}

export function refuse(reason: string): never {
  fail(PluginError, PluginError.of.config({ field0: reason }))
}

/** Refuses what could not run, and says why. Nothing of it is run. */
export function checkScript(source: string, link?: string): ReadScript {
  const read = readScript(source, link)
  compile(source)
  return read
}

/** `link` is where it lies: files beside it may be named without the whole address. */
export function readScript(source: string, link?: string): ReadScript {
  const parsed = parseHeader(source)
  if (!parsed) refuse('// ==UserScript== … // ==/UserScript==')
  const base = parsed.downloadUrl ?? link
  const whole = (url: string) => (URL.canParse(url) ? url : (URL.parse(url, base)?.href ?? url))
  const header = {
    ...parsed,
    requires: parsed.requires.map(whole),
    resources: parsed.resources.map(({ name, url }) => ({ name, url: whole(url) })),
  }
  if (!header.name) refuse('@name')
  for (const url of requiredFiles(header)) if (!isTamperProof(url)) refuse(`https: ${url}`)
  const sites = readSites(header)
  const isStarted = sites.included.length + sites.includedExpressions.length > 0
  if (!isStarted) refuse(sites.leftOut[0] ?? '@match')
  return { header, sites }
}

export function requiredFiles(header?: ScriptHeader): readonly string[] {
  const { requires = [], resources = [] } = header ?? {}
  return [...new Set([...requires, ...resources.map(({ url }) => url)])]
}

/** As the body of a function: scripts end early with `return`. */
export function compile(code: string): void {
  const filename = 'userscript'
  try {
    compileFunction(code, [], { filename })
  } catch (error) {
    const { stack = '', message } = error as Error
    const [, line] = new RegExp(`^${filename}:(\\d+)`).exec(stack) ?? []
    refuse(line ? `${line}: ${message}` : message)
  }
}

/**
 * Without the semicolons, a bundle's first bracket would call what stands before it, and a strict library would make
 * everything after it strict.
 */
export function joinCode(parts: readonly string[]): string {
  return parts.length > 1 ? `;${parts.join('\n;\n')}` : parts.join()
}

export function digestOf(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

/** By namespace and name a script is known again, whatever its version. */
export function identityOf({ namespace, name }: ScriptHeader): string {
  return digestOf(JSON.stringify([namespace, name])).slice(0, 32)
}

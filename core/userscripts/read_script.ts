import { createHash } from 'node:crypto'
import { compileFunction } from 'node:vm'
import { PluginError } from '../../protocol/errors.ts'
import { UserScriptProblem } from '../../protocol/userscripts.ts'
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

export function readScript(source: string, link?: string): ReadScript {
  const read = tryToRead(source, link)
  return 'tag' in read ? refuse(printProblem(read)) : read
}

/** Why the text is no script that could run. */
export function problemOf(source: string, link?: string): UserScriptProblem | undefined {
  const read = tryToRead(source, link)
  return 'tag' in read ? read : syntaxProblem(source)
}

const problems = UserScriptProblem.of

function printProblem(problem: UserScriptProblem): string {
  switch (problem.tag) {
    case 'noHeader':
      return '// ==UserScript== … // ==/UserScript=='
    case 'noName':
      return '@name'
    case 'noSite':
      return problem.line ?? '@match'
    case 'openFile':
      return `https: ${problem.url}`
    case 'syntax':
      return problem.line === undefined ? problem.message : `${problem.line}: ${problem.message}`
    case 'nameTaken':
      return `@name ${problem.name}`
  }
}

/** `link` is where it lies: files beside it may be named without the whole address. */
function tryToRead(source: string, link?: string): ReadScript | UserScriptProblem {
  const parsed = parseHeader(source)
  if (!parsed) return problems.noHeader()
  const base = parsed.downloadUrl ?? link
  const whole = (url: string) => overHttps(URL.canParse(url) ? url : (URL.parse(url, base)?.href ?? url))
  const header = {
    ...parsed,
    requires: parsed.requires.map(whole),
    resources: parsed.resources.map(({ name, url }) => ({ name, url: whole(url) })),
  }
  if (!header.name) return problems.noName()
  const openFile = requiredFiles(header).find((url) => !isTamperProof(url))
  if (openFile !== undefined) return problems.openFile({ url: openFile })
  const sites = readSites(header)
  const isStarted = sites.included.length + sites.includedExpressions.length > 0
  return isStarted ? { header, sites } : problems.noSite({ line: sites.leftOut[0] })
}

/** Old scripts name libraries by `http:`, and all that still give these out do so over https too. */
function overHttps(url: string): string {
  return isTamperProof(url) ? url : url.replace(/^http:(?=\/\/[^/:]+\/)/i, 'https:')
}

export function requiredFiles(header?: ScriptHeader): readonly string[] {
  const { requires = [], resources = [] } = header ?? {}
  return [...new Set([...requires, ...resources.map(({ url }) => url)])]
}

export function compile(code: string): void {
  const problem = syntaxProblem(code)
  if (problem) refuse(printProblem(problem))
}

/** As the body of a function: scripts end early with `return`. */
function syntaxProblem(code: string): UserScriptProblem | undefined {
  const filename = 'userscript'
  try {
    compileFunction(code, [], { filename })
    return undefined
  } catch (error) {
    const { stack = '', message } = error as Error
    const [, line] = new RegExp(`^${filename}:(\\d+)`).exec(stack) ?? []
    return problems.syntax({ line: line === undefined ? undefined : Number(line), message })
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

import type { UserScriptRun, UserScriptValueChanges } from '../../protocol/user_script_runs.ts'
import {
  type HandoverNames,
  hasFunctions,
  isUserScriptGrant,
  type UserScriptBeginning,
} from '../../protocol/user_script_world.ts'
import { readPageScript } from '../views/page_scripts.ts'
import { pageWorldLinkFor } from '../views/page_world.ts'

/** What the engine is given of a script for one address. */
export interface ScriptTexts {
  /** Declares the way into its world under that name, for whoever brings the code. */
  readonly opening: readonly WorldText[]
  /**
   * Runs the code that is given as text, or by the name under which it is there already. It begins with these values in
   * place of those that the opening has.
   */
  readonly run: (code: string, changes?: UserScriptValueChanges) => string
  /** The code runs in the page's own world. */
  readonly isInPage: boolean
}

interface WorldText {
  readonly source: string
  readonly isInPage: boolean
}

export function wantsPageWorld({ grant }: UserScriptRun): boolean {
  return grant.length === 0 || grant.includes('none') || grant.includes('unsafeWindow')
}

/** Whether it comes too late once the page's own scripts have begun. */
export function isHurried(run: UserScriptRun): boolean {
  return run.runAt === 'documentStart' || sharesPageWorld(run)
}

/** It has functions that the page must not get at, in the page's own world. */
function sharesPageWorld({ grant }: UserScriptRun): boolean {
  return grant.includes('unsafeWindow') && hasFunctions(grant)
}

/**
 * For a page whose own scripts have begun already: they may lie in wait for what this one brings along. It has its
 * functions and the page's elements all the same, in a world of its own.
 */
export function outsidePage(run: UserScriptRun): UserScriptRun {
  if (!sharesPageWorld(run)) return run
  return { ...run, grant: run.grant.filter((name) => name !== 'unsafeWindow') }
}

interface Place {
  /** Without a fragment. What was registered for a document may meet another one. */
  readonly url: string
  readonly isPrivate: boolean
  readonly appVersion: string
  /** Of the function by which the script speaks. */
  readonly postName: string
}

export function scriptTexts(
  run: UserScriptRun,
  { url, isPrivate, appVersion, postName }: Place,
): ScriptTexts {
  const beginning: UserScriptBeginning = {
    runAt: run.runAt,
    grant: grantOf(run),
    values: run.values,
    resources: run.resources,
    keepsStyles: run.adapts !== undefined,
    info: {
      script: run.info,
      scriptMetaStr: run.headerText,
      scriptHandler: 'Vexlan',
      version: appVersion,
      isIncognito: isPrivate,
    },
    fileName: fileNameOf(run),
  }
  const name = freshName()
  const link = pageWorldLinkFor(postName)
  const texts = (opening: readonly WorldText[], isInPage: boolean): ScriptTexts => ({
    opening,
    run: (code, changes) =>
      `typeof ${name} === 'function' && ${name}(${code}${changes ? `, ${JSON.stringify(changes)}` : ''})`,
    isInPage,
  })
  const open = (parts: readonly string[]) => `const ${name} = ${inDocument(url, parts)}`
  if (!wantsPageWorld(run)) {
    // It may have tried the page's world before, and a document may get it from the engine and from us.
    const linked = `if (Object.hasOwn(globalThis, 'vexlanBegan')) return
Object.defineProperty(globalThis, 'vexlanBegan', { value: true })
if (!Object.hasOwn(globalThis, 'vexlan')) ${link}`
    const source = open([linked, readRuntime('own_world'), start(beginning), bringCode])
    return texts([{ source, isInPage: false }], false)
  }
  const names: HandoverNames = {
    port: crypto.randomUUID(),
    beginning: crypto.randomUUID(),
    values: crypto.randomUUID(),
  }
  const isNew = "if (Object.hasOwn(globalThis, 'vexlan')) return"
  const hidden = inDocument(url, [isNew, link, readRuntime('hidden_half'), start(beginning, names)])
  const inPage = open([readRuntime('page_world'), start(names), bringCode])
  // The hidden half listens before the other one speaks.
  const opening = [
    { source: hidden, isInPage: false },
    { source: inPage, isInPage: true },
  ]
  return texts(opening, true)
}

/** No page can find what is declared under such a name: nothing lists it. */
export function freshName(): string {
  return `vexlan_${crypto.randomUUID().replaceAll('-', '')}`
}

function grantOf({ grant }: UserScriptRun): readonly string[] {
  return grant.includes('none') ? [] : grant
}

const runtimes = new Map<string, string>()

function readRuntime(name: string): string {
  const text = runtimes.get(name) ?? readPageScript(`userscripts/${name}`)
  runtimes.set(name, text)
  return text
}

function start(...details: readonly unknown[]): string {
  return `const vexlanBegun = vexlanScript.start(${JSON.stringify(details).slice(1, -1)})\nif (!vexlanBegun) return`
}

/** Only once: after that, nobody gets anything here. */
const bringCode = `let isOpen = true
return (make, changes) => {
  if (!isOpen) return
  isOpen = false
  if (changes) vexlanBegun.take(changes)
  vexlanBegun.run(make(vexlanBegun))
}`

/** Of the language, and the same in every window: a look into the script's own one for each would be slow. */
const plainNames =
  'undefined, NaN, Infinity, document, Math, JSON, Object, Array, String, Number, Boolean, RegExp, parseInt, parseFloat, isNaN'

/**
 * The script, as an expression that is the same for every page. It gets the names that it has declared, and may use words
 * that strict code may not.
 */
export function codeText(run: UserScriptRun): string {
  const grant = grantOf(run)
  const script = `function () {\n${run.code}\n}`
  if (wantsPageWorld(run) && grant.length > 0)
    return `({ scope }) => { with (scope) return ((${plainNames}) => ${script})(${plainNames}) }`
  const names = [
    'GM',
    'GM_info',
    ...grant.filter((name) => /^GM_[a-zA-Z]+$/.test(name) && name !== 'GM_info'),
  ]
  const page = wantsPageWorld(run) ? 'const unsafeWindow = window; ' : ''
  return `({ api: { ${names.join(', ')} } }) => { ${page}return ${script} }`
}

/** What errors in the script's code name. */
export function asFileOf(run: UserScriptRun, text: string): string {
  return `${text}\n//# sourceURL=${fileNameOf(run)}`
}

const runtimeFile = 'userscript/vexlan.js'

function inDocument(url: string, parts: readonly string[]): string {
  const isHere = `window === top && location.href.split('#')[0] === ${JSON.stringify(url)}`
  const text = ['const vexlanScript = {}', ...parts].join('\n;')
  return `(() => {\nif (!(${isHere})) return\n${text}\n})()\n//# sourceURL=${runtimeFile}`
}

/** An error names its places in the script, as its author has written it, and what the header lacks. */
export function errorForAuthor(error: string, run: UserScriptRun): string {
  const text = codeText(run)
  const linesAbove = text.slice(0, text.indexOf(`{\n${run.code}`) + 2).split('\n').length - 1
  const lineCount = run.code.split('\n').length
  const { name } = run.info
  const inScript = `${fileNameOf(run)}:`
  const placeOf = (line: number) =>
    line > run.linesBefore ? `${name}:${line - run.linesBefore}` : `${name} @require:${line}`
  const [message = '', ...places] = error.split(/\n(?= +at )/)
  const shown = places.flatMap((each) => {
    if (each.includes(runtimeFile)) return []
    const [before, ...rest] = each.split(inScript)
    const lines = rest.map((part) => Number.parseInt(part, 10) - linesAbove)
    // What is ours, around the script, tells its author nothing.
    if (lines.some((line) => line < 1 || line > lineCount)) return []
    return before + rest.map((part, at) => part.replace(/^\d+/, placeOf(lines[at] as number))).join('')
  })
  return [message.replace(inScript, `${name}:`) + missingGrant(message, run), ...shown].join('\n')
}

function missingGrant(message: string, { grant }: UserScriptRun): string {
  const [, name = ''] = /\b(GM[_.]\w+|unsafeWindow) is not (?:defined|a function)/.exec(message) ?? []
  return isUserScriptGrant(name) && !grant.includes(name) ? `; declare @grant ${name}` : ''
}

function fileNameOf({ id, info }: UserScriptRun): string {
  return `userscript/${id}/${encodeURIComponent(info.name)}.js`
}

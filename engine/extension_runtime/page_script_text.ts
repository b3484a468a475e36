import { parseExtensionJson } from '../../protocol/extension_json.ts'
import type { LocalMessage, PageExtensionBeginning } from '../../protocol/extension_link.ts'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { readPageScript } from '../views/page_scripts.ts'
import { pageWorldLinkFor } from '../views/page_world.ts'
import type { FrameAddress, FramePlan, Moment } from './content_scripts.ts'
import { readExtensionFile } from './extension_files.ts'

/**
 * There only in documents that the scripts are meant for: any other ends a script at its first word. It also ends one
 * that has run already.
 */
const hereName = 'vexlanHere'
const isOver = 'This script has run'
const here = `(() => {
const ran = new Set()
// Nobody needs to read of it, neither in the console nor in the extension's own reports.
addEventListener('error', (event) => {
  if (event.error !== '${isOver}') return
  event.preventDefault()
  event.stopImmediatePropagation()
}, true)
return Object.assign((script) => {
  if (ran.has(script)) throw '${isOver}'
  ran.add(script)
}, { ran, whenRooted(parts, count) {
  if (document.documentElement || ran.size > 0) return
  try { (0, eval)('0') } catch { return }
  for (let script = 0; script < count; script++) ran.add(script)
  new MutationObserver((_, observer) => {
    if (!document.documentElement) return
    observer.disconnect()
    for (const part of parts) try { (0, eval)(part) } catch (error) { reportError(error) }
  }).observe(document, { childList: true })
} })
})()`

export function worldNameOf({ id }: Pick<RunningExtension, 'id'>): string {
  return `extension ${id}`
}
export function postNameOf({ id }: Pick<RunningExtension, 'id'>): string {
  return `vexlanPost_${id}`
}

/** `chrome`, as the scripts of an extension find it in a page. It runs once in a document. */
export async function apiText(
  { extension, styles, scripts }: Pick<FramePlan, 'extension' | 'styles' | 'scripts'>,
  frame: FrameAddress | undefined,
  { isPrivate, filesAt }: Pick<PageExtensionBeginning, 'isPrivate' | 'filesAt'>,
  readStyle: (name: string) => Promise<string>,
): Promise<string> {
  const { id, manifest } = extension
  const beginning: PageExtensionBeginning = {
    id,
    manifest,
    ...((await sayMessages(extension, Object.values(scripts).flat()))
      ? await messagesOf(extension)
      : { language: wantedLocale() }),
    filesAt,
    isPrivate,
    styles: await Promise.all(styles.map(readStyle)),
  }
  return `(() => {
if (!(${frame ? isThere(frame) : true}) || Object.hasOwn(globalThis, '${hereName}')) return
Object.defineProperty(globalThis, '${hereName}', { value: ${here} });
${pageWorldLinkFor(postNameOf(extension))}
const vexlanBeginning = ${JSON.stringify(beginning)};
${readApi()}
})()
//# sourceURL=chrome-extension://${id}/vexlan_page_world.js`
}

/** The same and more for the extension's own pages in frames of a web page. */
export async function panelText(
  extension: RunningExtension,
  place: Pick<PageExtensionBeginning, 'isPrivate' | 'filesAt'>,
): Promise<string> {
  const { id, manifest } = extension
  const beginning: PageExtensionBeginning = {
    id,
    manifest,
    ...(await messagesOf(extension)),
    ...place,
    styles: [],
  }
  return `(() => {
const vexlanBeginning = ${JSON.stringify(beginning)};
${readPageScript('extensions/panel')}
})()`
}

let api: string | undefined
function readApi(): string {
  api ??= readPageScript('extensions/page_world')
  return api
}

/** A registered script may meet another document than the one that it waits for. */
function isThere({ url, isTop }: FrameAddress): string {
  return `(window === top) === ${isTop} && location.href.split('#')[0] === ${JSON.stringify(url)}`
}

/** All files of an extension share the global names of their world, so each stays a script of its own. */
export async function ownScripts(plan: FramePlan, moment: Moment): Promise<readonly string[]> {
  const { extension, scripts } = plan
  return Promise.all(
    scripts[moment].map(async (name) => {
      const code = await readExtensionFile(extension, name)
      return `${code}\n//# sourceURL=chrome-extension://${extension.id}/${encodeURI(name)}`
    }),
  )
}

const strictness = /^(?:\s|\/\/.*\n|\/\*[\s\S]*?\*\/)*(['"])use strict\1/

/** For a script that the engine runs by itself, perhaps in a document that it isn't meant for, or too late. */
export function onlyHere(code: string, index: number): string {
  return `${strictness.test(code) ? "'use strict';" : ''}${hereName}(${index});${code}`
}

/** As the body of a function: nothing of ours shows in the page's own world. */
export async function pageWorldScripts(plan: FramePlan, moment: Moment): Promise<readonly string[]> {
  const { extension, pageScripts } = plan
  const codes = await Promise.all(pageScripts[moment].map((name) => readExtensionFile(extension, name)))
  return codes.length === 0 ? [] : [codes.join('\n;')]
}

const declaresForOthers = /^(?:const|let|class)\b/m

/**
 * Scripts count on the root element, which is not there yet when the engine runs them. This puts them off until it is,
 * still before the page's own. Where a page forbids that (Trusted Types), they run at once.
 */
export function onceRooted(codes: readonly string[], { id }: Pick<RunningExtension, 'id'>): string {
  // Such names end with their text, so files that share them become one. A strict text would keep all names to itself.
  const parts = codes.some((code) => declaresForOthers.test(code)) ? [codes.join('\n;')] : codes
  const texts = parts.map((part) => `;${part}\n//# sourceURL=chrome-extension://${id}/vexlan_start.js`)
  return `${hereName}.whenRooted(${JSON.stringify(texts)}, ${codes.length})`
}

/** Whether such a script has run: the engine may have heard of it too late. */
export function hasRun(index: number): string {
  return `${hereName}.ran.has(${index})`
}

export function onlyThere(code: string, frame: FrameAddress): string {
  return `if (${isThere(frame)}) (() => {
const run = () => (function () {\n${code}\n}).call(window)
if (document.documentElement) return run()
new MutationObserver((_, observer) => {
  if (!document.documentElement) return
  observer.disconnect()
  run()
}).observe(document, { childList: true })
})()`
}

const speaking = new WeakMap<object, Map<string, Promise<boolean>>>()

/** Some extensions bring a hundred kilobytes of texts, of which their scripts in pages use none. */
function sayMessages(extension: RunningExtension, names: readonly string[]): Promise<boolean> {
  const known = speaking.get(extension) ?? new Map<string, Promise<boolean>>()
  speaking.set(extension, known)
  const key = names.join('\n')
  const answer =
    known.get(key) ??
    Promise.all(names.map((name) => readExtensionFile(extension, name).catch(() => ''))).then((codes) =>
      codes.some((code) => code.includes('i18n')),
    )
  known.set(key, answer)
  return answer
}

function wantedLocale(): string {
  const [language = 'en', region] = Intl.DateTimeFormat().resolvedOptions().locale.split('-')
  return region ? `${language}_${region}` : language
}

const messages = new WeakMap<object, Promise<Pick<PageExtensionBeginning, 'messages' | 'language'>>>()

/** Of the person's language where the extension has it, filled up from its maker's. */
export function messagesOf(extension: RunningExtension) {
  const known = messages.get(extension) ?? readMessages(extension)
  messages.set(extension, known)
  return known
}

async function readMessages(
  extension: RunningExtension,
): Promise<Pick<PageExtensionBeginning, 'messages' | 'language'>> {
  const { default_locale: usual } = extension.manifest
  const wanted = wantedLocale()
  const [language = 'en'] = wanted.split('_')
  if (typeof usual !== 'string') return { messages: {}, language: wanted }
  const found: Record<string, LocalMessage> = {}
  for (const locale of [usual, language, wanted]) {
    const text = await readExtensionFile(extension, `_locales/${locale}/messages.json`).catch(() => '{}')
    const read = parseExtensionJson(text) as Record<string, LocalMessage>
    for (const [name, { message, placeholders }] of Object.entries(read))
      found[name.toLowerCase()] = { message, ...(placeholders && { placeholders }) }
  }
  return { messages: found, language: wanted }
}

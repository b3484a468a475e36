/** What a script declares in the comment at its beginning. */
export interface ScriptHeader {
  /** The comment itself, for scripts that read it. */
  readonly text: string
  readonly name: string
  readonly namespace: string
  readonly version: string
  readonly description: string
  readonly author: string
  /** By lower-case locale. */
  readonly names: Readonly<Record<string, string>>
  readonly descriptions: Readonly<Record<string, string>>
  readonly matches: readonly string[]
  readonly includes: readonly string[]
  readonly excludeMatches: readonly string[]
  readonly excludes: readonly string[]
  /** Addresses, with their digest after a `#`. */
  readonly requires: readonly string[]
  readonly resources: readonly { readonly name: string; readonly url: string }[]
  readonly grants: readonly string[]
  readonly connects: readonly string[]
  readonly runAt: 'documentStart' | 'documentEnd'
  /** Where new versions are, when that isn't where the script came from. */
  readonly downloadUrl: string | undefined
}

const begin = /^[ \t]*\/\/[ \t]*==UserScript==[ \t]*$/
const end = /^[ \t]*\/\/[ \t]*==\/UserScript==[ \t]*$/
const line = /^[ \t]*\/\/[ \t]*@([\w-]+)(?::([\w-]+))?(?:[ \t]+(.*))?$/

/** None for a text without a whole header. */
export function parseHeader(source: string): ScriptHeader | undefined {
  const lines = source.replace(/^\uFEFF/, '').split(/\r\n|\r|\n/)
  const first = lines.findIndex((each) => begin.test(each))
  const last = lines.findIndex((each, index) => index > first && end.test(each))
  if (first < 0 || last < 0) return undefined
  const values = new Map<string, string[]>()
  const localized = { name: new Map<string, string>(), description: new Map<string, string>() }
  for (const text of lines.slice(first + 1, last)) {
    const [, key = '', locale, value = ''] = line.exec(text) ?? []
    if (locale === undefined) values.set(key, [...(values.get(key) ?? []), value.trim()])
    else if (key === 'name' || key === 'description') localized[key].set(locale.toLowerCase(), value.trim())
  }
  const all = (...keys: string[]) =>
    keys.flatMap((key) => values.get(key) ?? []).filter((value) => value !== '')
  const one = (...keys: string[]) => all(...keys)[0]
  return {
    text: lines.slice(first, last + 1).join('\n'),
    name: one('name') ?? '',
    namespace: one('namespace') ?? '',
    version: one('version') ?? '',
    description: one('description') ?? '',
    author: one('author') ?? '',
    names: Object.fromEntries(localized.name),
    descriptions: Object.fromEntries(localized.description),
    matches: all('match'),
    includes: all('include'),
    excludeMatches: all('exclude-match'),
    excludes: all('exclude'),
    requires: all('require'),
    resources: all('resource').flatMap((value) => {
      const [, name, url] = /^(\S+)\s+(\S+)$/.exec(value) ?? []
      return name && url ? [{ name, url }] : []
    }),
    grants: [...new Set(all('grant'))],
    connects: all('connect').map((host) => host.toLowerCase()),
    runAt: one('run-at') === 'document-start' ? 'documentStart' : 'documentEnd',
    // What "updateURL" names is often no more than a header.
    downloadUrl: one('downloadURL'),
  }
}

/** The hosts that the script may ask. Without a line for them that is the page's own. */
export function hostsOf({ grants, connects }: ScriptHeader): readonly string[] {
  const mayAsk = !grants.includes('none') && grants.some((name) => /^GM[_.]xmlhttprequest$/i.test(name))
  return mayAsk && connects.length === 0 ? ['self'] : connects
}

/** Whether the first version comes after the second: by numbers, and a version with a word (`2.0beta`) before the one without. */
export function isNewer(version: string, than: string): boolean {
  const [ours, theirs] = [version, than].map((each) => each.split('.').map(partOf)) as [Part[], Part[]]
  for (let index = 0; index < Math.max(ours.length, theirs.length); index++) {
    const [number, word] = ours[index] ?? [0, '']
    const [otherNumber, otherWord] = theirs[index] ?? [0, '']
    if (number !== otherNumber) return number > otherNumber
    if (word !== otherWord) return word === '' || (otherWord !== '' && word > otherWord)
  }
  return false
}

type Part = readonly [number: number, word: string]

function partOf(text: string): Part {
  const [, number = '', word = ''] = /^\s*(\d*)(.*?)\s*$/.exec(text) ?? []
  return [Number(number), word]
}

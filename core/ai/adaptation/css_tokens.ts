export interface CssToken {
  /** `url`: one without quotation marks, which is a single word for the engine. */
  readonly kind: 'name' | 'atName' | 'function' | 'url' | 'string' | 'sign'
  /** Without escapes, as the engine understands it. */
  readonly value: string
}

const escaped = String.raw`\\(?:[\da-f]{1,6}[ \t\n]?|[^\n\da-f]|$)`
const word = String.raw`(?:[-\w]|[^\0-\x7f]|${escaped})+`
const tokens = new RegExp(
  [
    String.raw`\/\*.*?(?:\*\/|$)|<!--|[ \t\n]+`,
    String.raw`(?<quote>["'])(?<string>(?:\\.|(?!\k<quote>)[^\\\n])*)\k<quote>?`,
    // The backslash may spell any of the three letters.
    String.raw`(?<at>@?)(?<word>${word})(?<opening>\(?)`,
    '(?<sign>.)',
  ].join('|'),
  'gisy',
)
const bareUrl = /[ \t\n]*(?!["' \t\n])((?:\\.|[^)\\]+)*)\)?/sy

/** Takes styles apart by the rules of the language, so that nothing can be written in a way that only the engine reads. */
export function cssTokens(styles: string): CssToken[] {
  const all: CssToken[] = []
  const text = styles.replace(/\r\n?|\f/g, '\n').replaceAll('\0', '\ufffd')
  tokens.lastIndex = 0
  for (let found = tokens.exec(text); found; found = tokens.exec(text)) {
    const { string, at, word, opening, sign } = found.groups ?? {}
    if (string !== undefined) all.push({ kind: 'string', value: unescaped(string) })
    if (sign !== undefined) all.push({ kind: 'sign', value: sign })
    if (word === undefined) continue
    const value = unescaped(word).toLowerCase()
    if (at) all.push({ kind: 'atName', value })
    else if (!opening) all.push({ kind: 'name', value })
    else {
      bareUrl.lastIndex = tokens.lastIndex
      const url = value === 'url' ? bareUrl.exec(text) : undefined
      if (url) tokens.lastIndex = bareUrl.lastIndex
      all.push(url ? { kind: 'url', value: unescaped(url[1] ?? '') } : { kind: 'function', value })
    }
  }
  return all
}

function unescaped(text: string): string {
  return text.replace(/\\(?:([\da-f]{1,6})[ \t\n]?|\n|(.?))/gis, (_, code?: string, letter = '') => {
    const point = Number.parseInt(code ?? '', 16)
    return code === undefined ? letter : point > 0x10_ff_ff ? '\ufffd' : String.fromCodePoint(point)
  })
}

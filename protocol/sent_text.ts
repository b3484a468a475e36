/** In which letters servers wrote before UTF-8, by the language of their people. */
const olderCharsets: readonly (readonly [language: RegExp, charset: string])[] = [
  [/^zh-(TW|HK|MO)/i, 'big5'],
  [/^zh/i, 'gb18030'],
  [/^ja/i, 'shift_jis'],
  [/^ko/i, 'euc-kr'],
  [/^(ru|uk|be|bg)/i, 'windows-1251'],
]

interface Reader {
  /** Of the page that has led there. */
  readonly charset?: string | undefined
  readonly language?: string | undefined
}

/** What a server has written without saying in which letters. */
export function readSentText(
  bytes: Uint8Array,
  { charset = '', language = navigator.language }: Reader = {},
): string {
  const older = olderCharsets.find(([languages]) => languages.test(language))?.[1] ?? ''
  // This is also what pages have that say nothing, and every byte is a letter in it.
  const ofPage = /^(windows-1252|iso-8859-1)$/i.test(charset) ? '' : charset
  for (const each of ['utf-8', ofPage, older]) {
    try {
      if (each) return new TextDecoder(each, { fatal: true }).decode(bytes)
    } catch {
      // Nobody has written it so, or there are no such letters.
    }
  }
  return new TextDecoder('windows-1252').decode(bytes)
}

export function isUtf8(bytes: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}

/** A name in which bytes may stand as codes, such as `%C3` with the mark `%`. */
export function bytesOfCodes(text: string, mark: '%' | '='): Uint8Array<ArrayBuffer> {
  const codes = new RegExp(`${mark}([\\da-f]{2})`, 'gi')
  const letters = text
    .toWellFormed()
    .replace(/[^\0-\x7f]+/g, (others) => encodeURIComponent(others).replaceAll('%', mark))
    .replace(codes, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0))
}

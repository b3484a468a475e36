import { bytesOfCodes, readSentText } from './sent_text.ts'
import type { DownloadStartRequest } from './web_view/web_view.ts'

/** What the engine calls a file that nobody has named. */
const namelessEndings = ['.bin', '.octet-stream']
const typesWithoutMeaning = ['', 'application/octet-stream', 'binary/octet-stream']

/**
 * The name that the person is shown and the file gets: the server's, else the page's, else the address's. It is safe
 * in every folder.
 */
export function chooseDownloadFileName(
  request: DownloadStartRequest,
  language: string = navigator.language,
): string {
  const { contentDisposition: disposition = '', textEncodingName: charset } = request
  const readCodes = (name: string) => readSentText(bytesOfCodes(name, '%'), { charset, language })
  return cleanFileName(
    extendedName(disposition) || plainName(disposition, readCodes) || undeclaredName(request, readCodes),
  )
}

const endingsOfTypes: Readonly<Record<string, string>> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/avif': '.avif',
  'image/svg+xml': '.svg',
  'image/bmp': '.bmp',
  'image/x-icon': '.ico',
  'image/vnd.microsoft.icon': '.ico',
  'application/pdf': '.pdf',
  'application/zip': '.zip',
  'audio/mpeg': '.mp3',
  'video/mp4': '.mp4',
  'text/html': '.html',
}
const endingsOfPrograms = /^\.(php\d?|aspx?|ashx|jspx?|cgi|do|pl)$/i

/** For a file that was asked for under this name before its server had said anything. */
export function nameByAnswer(name: string, answer: DownloadStartRequest): string {
  if (/filename/i.test(answer.contentDisposition ?? '')) return chooseDownloadFileName(answer)
  const type = (answer.mimeType ?? '').split(';', 1).join().trim().toLowerCase()
  const ending = endingsOfTypes[type]
  const own = endingOf(name)
  const isOfProgram = endingsOfPrograms.test(own)
  // Numbers are a part of the name, as in "Plan 2.1".
  if (!ending || (/[a-z]/i.test(own) && !isOfProgram)) return name
  return cleanFileName((isOfProgram ? name.slice(0, -own.length) : name) + ending)
}

type ReadCodes = (name: string) => string

function extendedName(disposition: string): string {
  const found = /(?:^|;)\s*filename\*\s*=\s*(?:"([^"]*)"|([^;]*))/i.exec(disposition)
  const [charset, , value, ...rest] = (found?.[1] ?? found?.[2] ?? '').trim().split("'")
  if (charset === undefined || value === undefined || rest.length > 0) return ''
  try {
    switch (charset.toLowerCase()) {
      case 'iso-8859-1':
        return value.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
      case 'utf-8':
      case '':
        return decodeURIComponent(value).trim()
      default:
        return ''
    }
  } catch {
    return ''
  }
}

function plainName(disposition: string, readCodes: ReadCodes): string {
  const found = /(?:^|;)\s*filename\s*=\s*(?:"((?:[^"\\]|\\.)*)"|([^;]*))/i.exec(disposition)
  // Some servers write a whole path of Windows, whose other backslashes part its folders.
  const unquoted = found?.[1]?.replace(/\\(["\\])/g, '$1')
  return decodeWords((unquoted ?? found?.[2] ?? '').trim(), readCodes)
}

const encodedWord = /=\?([^?]+)\?([bq])\?([^?]*)\?=/gi

/** As in mails, or as in addresses: both are wrong here and common, and the engine reads both. */
function decodeWords(name: string, readCodes: ReadCodes): string {
  try {
    if (name.search(encodedWord) < 0) return readCodes(name)
    return name
      .replace(/(\?=)\s+(?==\?)/g, '$1')
      .replace(encodedWord, (_, charset, kind, text) =>
        new TextDecoder(charset).decode(bytesOfWord(kind, text)),
      )
  } catch {
    return name
  }
}

function bytesOfWord(kind: string, text: string): Uint8Array {
  if (kind.toLowerCase() === 'b') return Uint8Array.fromBase64(text)
  return bytesOfCodes(text.replaceAll('_', ' '), '=')
}

function undeclaredName(
  { suggestedFilename = '', url, mimeType = '' }: DownloadStartRequest,
  readCodes: ReadCodes,
): string {
  const suggested = suggestedFilename.trim()
  const inAddress = readCodes(lastSegment(url)).trim()
  const ending = endingOf(suggested).toLowerCase()
  const isNameless = namelessEndings.includes(ending)
  if (typesWithoutMeaning.includes(mimeType.split(';', 1).join().trim().toLowerCase())) {
    if (inAddress && (!suggested || isNameless)) return inAddress
    if (isNameless) return suggested.slice(0, -ending.length)
  }
  return suggested || inAddress
}

function lastSegment(url: string): string {
  const { protocol = '', pathname = '' } = URL.parse(url) ?? {}
  if (!/^(https?|file):$/.test(protocol)) return ''
  return pathname.slice(pathname.lastIndexOf('/') + 1)
}

const longestNameBytes = 255
const bytesOf = (text: string) => new TextEncoder().encode(text).length

/** A name that stays in its folder, on every system, and reads the way it is written. */
export function cleanFileName(name: string): string {
  const cleaned = withoutFolders(name.toWellFormed())
    // Controls, and what turns the direction of writing: "exe.pdf" may end in "fdp.exe".
    .replace(/[\p{Cc}\p{Bidi_Control}\u2028\u2029\ufeff]/gu, '')
    .replace(/[<>:"|?*/]/g, '_')
    .replace(/^[\s.]+|[\s.]+$/g, '')
  const isReserved = /^(con|prn|aux|nul|(com|lpt)[\d¹²³])\s*(\.|$)/i.test(cleaned)
  return fitName(isReserved ? `_${cleaned}` : cleaned || 'download')
}

/** Some servers send the file's whole path. Else a slash is a part of the name, as in "Deed 413/2027". */
export function withoutFolders(name: string): string {
  const isPath = /\\|^\.?\/|\.\.\//.test(name)
  return isPath ? (name.split(/[\\/]+/).findLast((part) => part) ?? '') : name
}

/** The same name for a folder in which it is taken. */
export function numberedName(name: string, number: number): string {
  return fitName(name, ` (${number})`)
}

/** The ending stays, whatever else is too long. */
function fitName(name: string, number = ''): string {
  const ending = endingOf(name)
  let stem = name.slice(0, name.length - ending.length)
  const room = longestNameBytes - bytesOf(number + ending)
  if (bytesOf(stem) > room) {
    let used = 0
    const letters = new Intl.Segmenter().segment(stem)
    stem = ''
    for (const { segment } of letters) {
      used += bytesOf(segment)
      if (used > room) break
      stem += segment
    }
  }
  return stem.trimEnd() + number + ending
}

function endingOf(name: string): string {
  return /(?<=.)(\.tar)?\.[^.\s/]{1,16}$/u.exec(name)?.[0] ?? ''
}

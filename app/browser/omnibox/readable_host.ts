/**
 * A host in the letters that its owner chose, where nobody can take it for another one. Addresses themselves carry it
 * as `xn--…`, and so it is shown when it only looks like something else.
 */
export function readableHost(host: string): string {
  if (!/(^|\.)xn--/i.test(host)) return host
  const labels = host.toLowerCase().split('.').map(decodeLabel)
  const ending = labels.findLast((label) => label !== '') ?? ''
  const isReadable = labels.every((label) => isOfOneScript(label) && !looksLatin(label, ending))
  return isReadable ? labels.join('.') : host
}

const scripts = [
  // Latin letters with their marks, but none that a plain one hides behind.
  'a-zß-öø-ğġ-İĵķĺ-ľł-ňō-žȘ-țẠ-ỹ',
  // Chinese, Japanese and Korean mix what others keep apart.
  '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}ー',
  '\\p{Script=Hangul}',
  ...['Arabic', 'Armenian', 'Bengali', 'Cyrillic', 'Devanagari', 'Georgian', 'Greek', 'Gujarati', 'Gurmukhi'],
  ...['Hebrew', 'Kannada', 'Khmer', 'Lao', 'Malayalam', 'Myanmar', 'Sinhala', 'Tamil', 'Telugu', 'Thai'],
].map((letters) => new RegExp(`^[-0-9${/^\w+$/.test(letters) ? `\\p{Script=${letters}}` : letters}]*$`, 'u'))

function isOfOneScript(label: string): boolean {
  return scripts.some((script) => script.test(label))
}

const latinLookalikes = /^[-0-9асԁеһіјӏорԗԛѕԝхуъьҽпгѵѡαικνρυωηοτςε]+$/
const hasCyrillicOrGreek = /\p{Script=Cyrillic}|\p{Script=Greek}/u

/** Unless the whole address is in that script, so that nobody expects a Latin one. */
function looksLatin(label: string, ending: string): boolean {
  return hasCyrillicOrGreek.test(label) && latinLookalikes.test(label) && !hasCyrillicOrGreek.test(ending)
}

const [base, smallest, largest, skew, damp, firstBias, firstCode] = [36, 1, 26, 38, 700, 72, 128]

/** RFC 3492. What is no such label stays as it is. */
function decodeLabel(label: string): string {
  const [, plain = '', coded] = /^xn--(?:(.*)-)?([^-]+)$/.exec(label) ?? []
  if (coded === undefined) return label
  const letters = Array.from(plain, (letter) => letter.codePointAt(0) ?? 0)
  let [code, place, bias] = [firstCode, 0, firstBias]
  for (let at = 0; at < coded.length; ) {
    const start = place
    for (let weight = 1, k = base; ; k += base) {
      const digit = 'abcdefghijklmnopqrstuvwxyz0123456789'.indexOf(coded[at++] ?? '')
      if (digit < 0) return label
      place += digit * weight
      const threshold = Math.min(Math.max(k - bias, smallest), largest)
      if (digit < threshold) break
      weight *= base - threshold
    }
    const count = letters.length + 1
    bias = adapted(place - start, count, start === 0)
    code += Math.floor(place / count)
    if (code > 0x10ffff) return label
    place %= count
    letters.splice(place++, 0, code)
  }
  return String.fromCodePoint(...letters)
}

function adapted(distance: number, count: number, isFirst: boolean): number {
  let delta = Math.floor(distance / (isFirst ? damp : 2))
  delta += Math.floor(delta / count)
  let k = 0
  for (; delta > ((base - smallest) * largest) / 2; k += base) delta = Math.floor(delta / (base - smallest))
  return k + Math.floor(((base - smallest + 1) * delta) / (delta + skew))
}

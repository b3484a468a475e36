import type { ReaderLanguage } from '../../../protocol/page_translation.ts'

/** Small words, of which every sentence has some. Those that several languages share are left out. */
const englishWords =
  wordSet(`the and of to is are were been with that this these those from have has you your our
  they their it its for not but what which who how when would can could about more if by at my does did there here into
  than then only other some his her she`)
const otherWords =
  wordSet(`de la le les des du et est une un en que qui dans pour pas sur au aux ce il elle nous vous
  der die das und ist nicht ein eine mit von zu den dem auf für sich im auch wie bei nach werden wird sind
  el los las del por con para una su al es y más pero como di che per della non sono gli nel alla
  os uma não um ao mais het een van dat op te zijn met voor niet aan och att det som på av för inte og til
  w na z się nie do jest że i ve bir bu için ile je u za da dan yang untuk của và là có không`)

function wordSet(words: string): ReadonlySet<string> {
  return new Set(words.split(/\s+/))
}

const count = (text: string, what: RegExp): number => text.match(what)?.length ?? 0

export const hasLetters = (text: string): boolean => /\p{L}/u.test(text)

/** Whether a text is in the language. Nothing for one that is too short to tell. */
export function isIn(text: string, language: ReaderLanguage): boolean | undefined {
  if (language === 'zh') return isChinese(text)
  if (language === 'en') return isEnglish(text)
  // Of other languages we know no words. Pages mostly say in which they are, unless they are in English.
  return isChinese(text) || isEnglish(text) ? false : undefined
}

function isChinese(text: string): boolean | undefined {
  const han = count(text, /\p{Script=Han}/gu)
  const kana = count(text, /[\p{Script=Hiragana}\p{Script=Katakana}]/gu)
  const words = count(text, /(?:(?!\p{Script=Han})\p{L})+/gu)
  if (kana * 10 > han) return false
  // Names of products and firms stay as they are in Chinese too, and Japanese has words without kana.
  if (han === 0) return words > 3 || !/^[\p{Script=Latin}\P{L}]*$/u.test(text) ? false : undefined
  if (words > han) return false
  return han > 8 ? true : undefined
}

function isEnglish(text: string): boolean | undefined {
  const letters = count(text, /\p{L}/gu)
  if (count(text, /\p{Script=Latin}/gu) * 2 < letters) return false
  // Names and code stand in Chinese sentences as they are, and each of its letters is nearly a word.
  const unspaced = count(text, /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu)
  if (unspaced > 0 && unspaced >= count(text, /\p{Script=Latin}+/gu)) return false
  const words = text.toLowerCase().match(/[\p{L}’']+/gu) ?? []
  let balance = 0
  for (const word of words) {
    if (englishWords.has(word)) balance++
    else if (otherWords.has(word)) balance--
    else if (/[^a-z’']/.test(word)) balance -= 0.5
  }
  return balance === 0 ? undefined : balance > 0
}

const isChinese = (text = '') => /\p{Script=Han}/u.test(text)
const opening = /^[\p{Ps}\p{Pi}]/u
const wideMark = /[、。！，：；？]$/
const linking = /^[的了与和或及]$/

/** Chinese lines may end between any two letters. Between these pieces, a line ends with a word. */
export function splitIntoWords(text: string): readonly string[] {
  if (!isChinese(text)) return [text]
  const words = new Intl.Segmenter('zh', { granularity: 'word' })
  const pieces: string[] = []
  let last: string | undefined
  let mayGrow = false
  for (const { segment, isWordLike } of words.segment(text)) {
    const mayBegin = isWordLike || opening.test(segment)
    const isBreak =
      last !== undefined &&
      mayBegin &&
      (isChinese(segment) || isChinese(last) || wideMark.test(last) || opening.test(segment)) &&
      // "3 天" is one thing, also without the space.
      !/\d$/.test(last) &&
      !opening.test(last) &&
      // Of 账号, 标签页 or 浏览器 the engine knows only parts: a letter by itself is rather one more of these than a word.
      !(mayGrow && segment.length === 1 && isChinese(segment))
    if (isBreak || last === undefined) pieces.push(segment)
    else pieces[pieces.length - 1] += segment
    last = segment
    mayGrow = isWordLike === true && !linking.test(segment)
  }
  return pieces
}

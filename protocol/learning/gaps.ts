import type { LearningLanguage } from './notebooks.ts'

/** Where a word is missing from a text that somebody completes. Its number is that of its blank, from 1. */
export function gapFor(number: number, hint: string, language: LearningLanguage): string {
  if (language === 'en') return hint ? `(${number}: ${hint.replace(/[()]/g, '')})` : `(${number})`
  return hint ? `【${number}：${hint.replace(/[【】]/g, '')}】` : `【${number}】`
}

/** The text with the words in their gaps that are chosen so far. */
export function withChosenWords(text: string, words: readonly (string | undefined)[]): string {
  return words.reduce<string>((filled, word, at) => {
    if (word === undefined) return filled
    const gap = new RegExp(`【${at + 1}(?:：[^】]*)?】|\\(${at + 1}(?:: [^)]*)?\\)`)
    return filled.replace(gap, (found) => found.charAt(0) + word + found.slice(-1))
  }, text)
}

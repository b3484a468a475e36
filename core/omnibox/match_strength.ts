import { continueAddress } from '../../protocol/address_completion.ts'
import { decodedAddress } from '../../protocol/decoded_address.ts'
import { typedLetters } from '../../protocol/searched_text.ts'
import type { SuggestionQuery } from './suggestion_source.ts'

/** How what was typed fits a page. Each is worth more than any habit. */
const fits = { isAddress: 800, beginsAddress: 600, beginsWords: 400, isInside: 200 }
const greatestHabit = 199

export function strengthOf(fit: keyof typeof fits, habit: number): number {
  return fits[fit] + Math.round((greatestHabit * habit) / (habit + 3))
}

interface Page {
  readonly title: string
  readonly url: string
  /** Visits, each counting less the longer ago the last one was. */
  readonly habit: number
}

/** None for a page that lacks one of the words. */
export function matchStrength({ text, words }: SuggestionQuery, page: Page): number | undefined {
  const completed = continueAddress(text, page.url)
  // Who has typed a visited address to its end means that page, not one that goes on from there.
  if (completed !== undefined)
    return strengthOf(completed === text ? 'isAddress' : 'beginsAddress', page.habit)
  // Every address has a beginning like this, so it tells nothing of the page.
  const address = decodedAddress(page.url).replace(/^[^:/]*:\/\/(www\.)?/i, '')
  const title = typedLetters(page.title)
  const searched = `${title} ${typedLetters(address)}`
  const typed = words.map(typedLetters)
  if (!typed.every((word) => searched.includes(word))) return undefined
  const ending = endingOfHost.exec(address)
  const endingAt = ending ? title.length + 1 + ending.index : -1
  const isTelling = (place: number) => place <= endingAt || place >= endingAt + (ending?.[0].length ?? 0)
  const areBeginnings = typed.every((word) => beginsWord(searched, word, isTelling))
  return strengthOf(areBeginnings ? 'beginsWords' : 'isInside', page.habit)
}

/** `.com`, `.co.uk`: many hosts have the same, and nobody begins with it who looks for one of them. */
const endingOfHost = /(\.(com?|net|org|gov|edu|ac))?\.[^./:]+(?=[:/]|$)/

function beginsWord(text: string, word: string, isTelling: (place: number) => boolean): boolean {
  for (let place = text.indexOf(word); place >= 0; place = text.indexOf(word, place + 1)) {
    if (isTelling(place) && (place === 0 || !isLetter.test(text.charAt(place - 1)))) return true
  }
  return false
}

/** Chinese puts nothing between its words. */
const isLetter = /[[\p{L}\p{N}]--\p{Script=Han}]/v

import { longest } from '../protocol/page_lengths.ts'

/** In bytes. Reading a shorter message takes no time worth sparing. */
const longMessage = 2 ** 22

/**
 * What the engine says of pages holds their addresses and the names of their frames, which have no limit there. Other
 * messages are long because we have asked for much.
 */
const kinds: readonly (readonly [start: RegExp, longestText: number])[] = [
  [/^\{"method":"(Page|Target|Fetch|Network)\./, longest.address],
  [/^\{"id":\d+,"result":\{"currentIndex":/, longest.storedAddress],
]

const quote = 0x22
const backslash = 0x5c

/** Empties the texts of a message in JSON that no page needs to be so long, before anybody reads it. */
export function withoutLongTexts(message: Buffer): Buffer {
  if (message.length < longMessage) return message
  const start = message.toString('latin1', 0, 80)
  const longestText = kinds.find(([kind]) => kind.test(start))?.[1]
  if (longestText === undefined) return message
  const kept: Buffer[] = []
  let copied = 0
  for (let open = message.indexOf(quote); open >= 0; ) {
    const close = endOfText(message, open + 1)
    if (close - open > longestText) {
      kept.push(message.subarray(copied, open + 1))
      copied = close
    }
    open = message.indexOf(quote, close + 1)
  }
  return Buffer.concat([...kept, message.subarray(copied)])
}

function endOfText(message: Buffer, from: number): number {
  const end = message.indexOf(quote, from)
  if (end >= 0 && message[end - 1] !== backslash) return end
  // Byte by byte: a text may hold millions of quotes, and each search costs more than a step.
  let at = from
  while (at < message.length && message[at] !== quote) at += message[at] === backslash ? 2 : 1
  return at
}

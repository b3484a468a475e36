/** One of the text nodes that a paragraph is made of, as the model sees it. */
export interface MarkedPiece {
  readonly text: string
  /** Others stand between numbered marks, so that each finds its way back. Never two in a row. */
  readonly isLoose: boolean
  /** It is no part of the piece: a link would be underlined too far. */
  readonly hasSpaceAfter?: boolean
}

/** Text that reads like a mark would be taken for one. */
export const looksMarked = (text: string): boolean => /<\/?[mt]\d+>/.test(text)

export function markedText(pieces: readonly MarkedPiece[]): string {
  let number = 0
  const marked = ({ text, isLoose, hasSpaceAfter }: MarkedPiece) => {
    const space = hasSpaceAfter ? ' ' : ''
    if (isLoose) return text + space
    number++
    return `<m${number}>${text}</m${number}>${space}`
  }
  return pieces.map(marked).join('').trim()
}

/** What each piece says now, or nothing when the marks have come back wrong. */
export function readMarked(answer: string, pieces: readonly MarkedPiece[]): string[] | undefined {
  const texts = pieces.map(() => '')
  const numbers = pieces.flatMap(({ isLoose }, index) => (isLoose ? [] : [index]))
  let open: number | undefined
  let next = 0
  for (const part of answer.trim().split(/(<\/?m\d+>)/)) {
    const [, isEnd, number] = /^<(\/?)m(\d+)>$/.exec(part) ?? []
    if (number === undefined) {
      const place = open ?? placeBetween(numbers[next - 1], numbers[next], pieces, part)
      if (place !== undefined) texts[place] += part
    } else if (isEnd) {
      if (open === undefined || open !== numbers[Number(number) - 1]) return undefined
      open = undefined
    } else {
      if (open !== undefined || Number(number) !== next + 1) return undefined
      open = numbers[next++]
      if (open === undefined) return undefined
    }
  }
  return open === undefined && next === numbers.length ? texts : undefined
}

/** Words that come to stand where there was none before go to a neighbour. */
function placeBetween(
  before: number | undefined,
  after: number | undefined,
  pieces: readonly MarkedPiece[],
  part: string,
): number | undefined {
  const loose = (before ?? -1) + 1
  if (pieces[loose]?.isLoose) return loose
  return part.trim() === '' ? undefined : (before ?? after)
}

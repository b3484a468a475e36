const numbers = /\d+(?:[.,:]\d+)*/g

/** A text that differs from others only in its numbers. */
export function patternOf(text: string): string {
  return text.replace(numbers, '#')
}

/**
 * How the translation of a text reads with the numbers of another one of the same pattern. Nothing unless the numbers
 * came through as they were: dates and large sums are written otherwise elsewhere.
 */
export function withNumbersOf(
  other: string,
  { text, translation }: { readonly text: string; readonly translation: string },
): string | undefined {
  const from: readonly string[] = withoutMarks(text).match(numbers) ?? []
  const to: readonly string[] = withoutMarks(other).match(numbers) ?? []
  const used = withoutMarks(translation).match(numbers) ?? []
  // A thousand and a half are written otherwise elsewhere, too.
  const areClear =
    new Set(from).size === from.length && from.length === used.length && !to.some((each) => /[.,]/.test(each))
  if (!areClear || !used.every((number) => from.includes(number))) return undefined
  return translation.replace(/<\/?m\d+>|\d+(?:[.,:]\d+)*/g, (found) =>
    found.startsWith('<') ? found : (to[from.indexOf(found)] ?? found),
  )
}

const withoutMarks = (text: string): string => text.replace(/<\/?m\d+>/g, ' ')

const numbers = /\d+(?:[.,:]\d+)*/g

const plurals = new Intl.PluralRules('en')
const ordinals = new Intl.PluralRules('en', { type: 'ordinal' })

/** Numbers of one kind have the same words around them: "1 day", "a 5th", "an 8th", "2nd". */
function kindOf(number: string): string {
  if (/\D/.test(number)) return number
  const article = /^(8|1[18]$)/.test(number) ? 'an' : 'a'
  return `#${article} ${plurals.select(Number(number))} ${ordinals.select(Number(number))}`
}

/** The same for texts that differ only in whole numbers, where these are of one kind. */
export function patternOf(text: string): string {
  return text.replace(numbers, kindOf)
}

/** They are right for some hours only. */
const timesOfDay = /\d ?[ap]\.?m\b|noon|midnight|[上下]午|中午|凌晨|[早晚]上|傍晚/i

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
    new Set(from).size === from.length &&
    from.length === used.length &&
    !to.some((each) => /\D/.test(each)) &&
    !timesOfDay.test(translation)
  if (!areClear || !used.every((number) => from.includes(number))) return undefined
  return translation.replace(/<\/?m\d+>|\d+(?:[.,:]\d+)*/g, (found) =>
    found.startsWith('<') ? found : (to[from.indexOf(found)] ?? found),
  )
}

const withoutMarks = (text: string): string => text.replace(/<\/?m\d+>/g, ' ')

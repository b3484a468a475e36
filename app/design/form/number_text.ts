/** With one decimal place, or with as many as the number needs. */
export function numberText(value: number | undefined): string {
  if (value === undefined) return ''
  const short = value.toFixed(1)
  return Number(short) === value ? short : `${value}`
}

/** None for an empty text and for what is no number, or none yet. */
export function readNumber(text: string): number | undefined {
  const number = text.trim() === '' ? Number.NaN : Number(text.replace(',', '.'))
  return Number.isFinite(number) ? number : undefined
}

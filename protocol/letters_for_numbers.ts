const romanDigits: readonly (readonly [string, number])[] = [
  ['m', 1000],
  ['cm', 900],
  ['d', 500],
  ['cd', 400],
  ['c', 100],
  ['xc', 90],
  ['l', 50],
  ['xl', 40],
  ['x', 10],
  ['ix', 9],
  ['v', 5],
  ['iv', 4],
  ['i', 1],
]

export function lettersOf(number: number): string {
  const before = Math.floor((number - 1) / 26)
  return (before > 0 ? lettersOf(before) : '') + String.fromCharCode(97 + ((number - 1) % 26))
}

export function romanOf(number: number): string {
  let left = number
  let roman = ''
  for (const [digit, value] of romanDigits) {
    for (; left >= value; left -= value) roman += digit
  }
  return roman
}

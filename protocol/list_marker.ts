import { lettersOf, romanOf } from './letters_for_numbers.ts'

/** What stands before the item of a list. The page and the window both read lists. */
export function listMarkerOf(item: Element): string {
  const list = item.parentElement
  return list?.localName === 'ol' ? `${written(numberIn(list, item), list.getAttribute('type'))}. ` : '• '
}

function numberIn(list: Element, item: Element): number {
  const items = [...list.children].filter(({ localName }) => localName === 'li')
  const step = list.hasAttribute('reversed') ? -1 : 1
  let number = (wholeNumber(list, 'start') ?? (step < 0 ? items.length : 1)) - step
  for (const each of items) {
    number = wholeNumber(each, 'value') ?? number + step
    if (each === item) break
  }
  return number
}

function wholeNumber(element: Element, attribute: string): number | undefined {
  const value = /^\s*[+-]?\d{1,9}/.exec(element.getAttribute(attribute) ?? '')
  return value ? Number(value[0]) : undefined
}

/** Texts refer to their steps by these. */
function written(number: number, type: string | null): string {
  if (number < 1 || number > 3999 || !type || !/^[ai]$/i.test(type)) return String(number)
  const letters = type.toLowerCase() === 'a' ? lettersOf(number) : romanOf(number)
  return type === type.toLowerCase() ? letters : letters.toUpperCase()
}

import type { FormField } from '../../../protocol/page_reports.ts'
import { contentOf } from './changed_fields.ts'
import { holdsOwnPictures } from './form_fields.ts'

/**
 * Whether the page has put back a text that it had kept itself, and before the person was done: many do so only now and then,
 * or after a key, and so without what was pasted last.
 */
export function isOlderCopy(field: HTMLElement, { value, before = '' }: FormField): boolean {
  const content = contentOf(field)
  const isLess = isWithin(content, value) && !isWithin(value, content)
  return isLess && !isWithin(content, before) && !holdsOwnPictures(field)
}

/** Shorter pieces are found in any text. */
const pieceLength = 8

/** Whether all of it stands in the longer text, in its order, with more between or beside its pieces. */
function isWithin(text: string, longer: string): boolean {
  const [letters, all] = [text, longer].map((each) => each.replace(/\s/g, '')) as [string, string]
  let end = 0
  for (let index = 0; index < letters.length; ) {
    end = all.indexOf(letters.slice(index, index + pieceLength), end)
    if (end < 0) return false
    while (index < letters.length && letters[index] === all[end]) {
      index++
      end++
    }
  }
  return letters !== ''
}

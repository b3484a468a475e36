import type { OfficeContentNode } from 'officeparser'
import type { ListMark, WordNumbers } from './word_numbers.ts'

/** What programs show before the items of a list, and write nowhere in its text. */
export function listMarks(
  content: readonly OfficeContentNode[],
  format: string,
  numbers: WordNumbers,
): ReadonlyMap<OfficeContentNode, ListMark> {
  const marks = new Map<OfficeContentNode, ListMark>()
  const markOf = ({ type, metadata = {} }: OfficeContentNode): ListMark | undefined => {
    const { listType, listId, indentation: level = 0, itemIndex = 0, marker, style } = metadata
    if (format === 'docx')
      return numbers.markOf(type === 'list' ? { list: listId ?? '', level } : undefined, style)
    if (type !== 'list') return undefined
    if (listType !== 'ordered') return { mark: '-', level }
    return { mark: format === 'rtf' ? '' : (marker ?? `${itemIndex + 1}.`), level }
  }
  const read = (node: OfficeContentNode) => {
    if (!['list', 'paragraph', 'heading'].includes(node.type)) {
      node.children?.forEach(read)
      return
    }
    const mark = markOf(node)
    if (mark) marks.set(node, mark)
  }
  content.forEach(read)
  return marks
}

/** Nothing stands behind "一、". */
export function withMark(mark: ListMark | undefined, text: string): string {
  if (!mark?.mark || text === '') return text
  return /[\u3000-\u303f\uff00-\uffef]$/.test(mark.mark) ? mark.mark + text : `${mark.mark} ${text}`
}

import { type PageText, readPageText } from './page_text.ts'

/** In any letter case; a blank stands for any space between words. */
export function findMatches(searched: string): StaticRange[] {
  const words = searched.trim().split(/\s+/).map(RegExp.escape)
  if (words[0] === '') return []
  const page = readPageText()
  return Array.from(page.text.matchAll(new RegExp(words.join('\\s+'), 'giu')), ({ index, 0: { length } }) => {
    const start = placeAt(page, index)
    const end = placeAt(page, index + length - 1)
    return new StaticRange({
      startContainer: start.node,
      startOffset: start.offset,
      endContainer: end.node,
      endOffset: end.offset + 1,
    })
  })
}

/** Looks for the last piece that begins at the place or before it. */
function placeAt({ pieces }: PageText, place: number) {
  let [low, high] = [0, pieces.length - 1]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if ((pieces[middle]?.start ?? 0) <= place) low = middle
    else high = middle - 1
  }
  const { node, start } = pieces[low] as PageText['pieces'][number]
  return { node, offset: Math.min(place - start, node.length - 1) }
}

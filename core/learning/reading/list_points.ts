import { around, type Block } from './read_material.ts'

const bullet =
  /^\s*(?:[•・◦▪‣●○■□◆◇►➢➤✓✔✚☐☑☒⚫⚪⬤◼▶»\u0080-\u009f\ue000-\uf8ff-❋❖]\s*|[–·¢Ø*-]\s+|–(?=\p{Script=Han}))(?=\S)/u
const number = /^\s*(?:\d{1,2}[.)、]|[(（](?:\d{1,2}|[a-z]|[ivx]{1,4})[)）]|[a-z]\)|[①-⑳])\s*(?=[^\d\s])/u

export const beginsPoint = (text: string) => bullet.test(text) || number.test(text)

/** The mark that our lessons know. Numbers stay: others may name them. */
export const asPoint = (text: string) => text.replace(bullet, '- ')

/** Between the points of a list stands no empty line. */
export function listsTogether(blocks: readonly Block[]): Block[] {
  const together: Block[] = []
  for (const block of blocks) {
    const last = together.at(-1)
    const isNext =
      last && block.text.startsWith('- ') && last.text.startsWith('- ') && last.page === block.page
    if (isNext)
      together[together.length - 1] = {
        ...last,
        text: `${last.text}\n${block.text}`,
        area: around(last.area, block.area),
      }
    else together.push(block)
  }
  return together
}

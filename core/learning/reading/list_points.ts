import { around, type Block } from './read_material.ts'

const bullet =
  /^\s*(?:[•・◦▪‣●○■□◆◇►➢➤✓✔✚☐☑☒⚫⚪⬤◼▶»\u0080-\u009f\ue000-\uf8e4-❋❖]\s*|[–·¢Ø*-]\s+|–(?=\p{Script=Han}))(?=\S)/u
const number = /^\s*(?:\d{1,2}[.)、]|[(（](?:\d{1,2}|[a-z]|[ivx]{1,4})[)）]|[a-z]\)|[①-⑳])\s*(?=[^\d\s])/u

export const beginsPoint = (text: string) => bullet.test(text) || number.test(text)

/** The mark that our lessons know. Numbers stay: others may name them. */
export const asPoint = (text: string) => text.replace(bullet, '- ')

const markdownItem = /^(?:-|(\d{1,9})([.)]))\s/
export const isMarkdownItem = (text: string) => markdownItem.test(text)
const indent = '    '

/** Between the points of a list stands no empty line, and what is in a point stands below it. */
export function listsTogether(blocks: readonly Block[]): Block[] {
  const together: Block[] = []
  for (const block of blocks) {
    const last = together.at(-1)
    const depth = (block.depth ?? 0) - (last?.depth ?? 0)
    const isPoint = block.text.startsWith('- ')
    const isNext =
      last &&
      last.page === block.page &&
      (depth > 0
        ? last.depth !== undefined && last.level === undefined && block.level === undefined
        : isPoint && last.text.startsWith('- '))
    if (isNext)
      together[together.length - 1] = {
        ...last,
        text: `${last.text}${isMarkdownItem(block.text) ? '' : '  '}\n${indent.repeat(Math.max(depth, 0))}${block.text}`,
        area: around(last.area, block.area),
      }
    else together.push(block)
  }
  return together
}

/** Markdown counts on by itself, also where the next list begins: such a number is a word like any other. */
export function withTrueNumbers(blocks: readonly Block[]): Block[] {
  let last: RegExpExecArray | null = null
  return blocks.map((block) => {
    const item = block.level === undefined ? markdownItem.exec(block.text) : null
    const isWrong = item?.[1] && last?.[1] && item[2] === last[2] && Number(item[1]) !== Number(last[1]) + 1
    if (block.text.trim() !== '') last = isWrong ? null : item
    return isWrong ? { ...block, text: block.text.replace(/(?=[.)])/, '\\') } : block
  })
}

const number = '[\\d一二三四五六七八九十百零〇]+'
/** As in "第三条 租金", "（二）", "一、", "3.", "3.1 租金" and "B．". */
const mark = new RegExp(
  `^(?:第${number}[条章节款项](?=[\\s：:])|[（(]${number}[）)](?![项款、至和])|${number}(?:[、．]|\\.(?!\\d))|\\d+(?:\\.\\d+)+\\s*(?=\\p{sc=Han}{3})|[A-Z][.、)）．])`,
  'u',
)
const article = new RegExp(`^第${number}[条章节款项]`, 'u')
const endsSentence = /[。；：！？]$/

/** As on invoices: "开户行：北京" above "账号：0200". */
const entry = /^\p{sc=Han}[^：，。；\d]{1,14}：./u
const date = /^[\d〇○零一二三四五六七八九]{4} ?年[\d一二三四五六七八九十 ]+月[\d一二三四五六七八九十 ]+日$/

/**
 * Whether a line of a Chinese document begins a clause, a point of a list, an answer to choose or another entry of a form. One
 * that goes on may begin with a number as well: "依照本合同" above "第三条的规定".
 */
export function beginsClause(line: string, before: string): boolean {
  if (!/\p{sc=Han}/u.test(line + before)) return false
  const lines = [before, line]
  return (
    mark.test(line) ||
    (article.test(line) && endsSentence.test(before)) ||
    lines.every((each) => entry.test(each)) ||
    lines.some((each) => date.test(each))
  )
}

const part = / · (?:part \d+|第 \d+ 部分)$/

/** A long text goes on in the next level, under the same name. A Chinese one may bear an English name. */
export const partOf = (name: string, number: number, text: string) =>
  `${name} · ${/\p{Script=Han}/u.test(name + text) ? `第 ${number} 部分` : `part ${number}`}`

export const isPart = (title: string) => part.test(title)
export const wholeOf = (title: string) => title.replace(part, '')

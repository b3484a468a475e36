/** Radicals that are also words of their own, and have no plain form in Unicode's own tables, or an old one. */
const words: Readonly<Record<string, string>> = Object.fromEntries(
  [
    '⻁虎 ⻄西 ⻅见 ⻆角 ⻉贝 ⻋车 ⻑長 ⻓长 ⻔门 ⻘青 ⻙韦 ⻚页 ⻛风 ⻜飞 ⻝食 ⻢马 ⻣骨 ⻤鬼 ⻥鱼 ⻦鸟 ⻧卤 ⻨麦 ⻩黄 ⺓幺 ⼾户',
    '⻪黾 ⻫斉 ⻬齐 ⻭歯 ⻮齿 ⻯竜 ⻰龙 ⻲亀 ⺠民',
  ]
    .join(' ')
    .split(' ')
    .map(([radical, word]) => [radical, word]),
)

/** Many PDFs write 工 as the radical that looks the same: neither a search nor a model knows it for the word. */
export function plainSigns(text: string): string {
  return text.replace(/[\u2e80-\u2fdf]/g, (radical) => words[radical] ?? radical.normalize('NFKC'))
}

/** An Arabic letter as it looks between others, which no keyboard writes. Some stand for two. */
const joinedArabic = /[\ufe80-\ufefc]/g

export function typedArabic(text: string): string {
  return text.replace(joinedArabic, (letter) => letter.normalize('NFKC'))
}

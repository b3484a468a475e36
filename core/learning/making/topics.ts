/** Words that every text has, and those with which people talk about a text. They name nothing. */
const commonWords = new Set(
  `smallest largest biggest highest lowest longest shortest fastest greatest feel feels felt million thank thanks yay wow hey guys fuck fucked fucking shit shitty dick ass crap poop var const int char void null true false arguments led wrong inner outer http https www com org html himself herself ourselves situation manner ability approach div a about above across actual actually after again against all almost alone along already alright also although always am among an and
  another any anyone anything are around as ask asked at away back based be became because become been before began begin behind being below
  best better between beyond big bit both bring but by call called came can cannot case cases certain certainly chapter clear clearly come
  comes common could course current currently data-driven day days describe described did didn’t different discuss do does doesn’t doing done
  don’t down during each early easily easy either else end enough especially even ever every everyone everything exactly example examples far
  few fig figure final finally find first five following follows for former found four from full further gave general generally get gets
  getting give given gives go goes going gonna good got great had happen happened happening happens hard has have having he her here here’s hers high him
  his how however i i’d i’ll i’m i’ve idea if important in indeed inside instead interested into is isn’t it it’s item its itself just keep kind kinds
  know known large last late later latter least left less let let’s like likely little long longer look looking looks lot lots made main mainly make makes
  making many may maybe me mean means mentioned might more most mostly much must my myself namely near nearly need needed needs never new next nice no
  non none nor not note nothing now number numbers obvious obviously of off often oh ok okay old on once one ones only onto open or order other others our
  out over own page pages paper part particular parts people per perhaps place play point points possible possibly present previous probably
  provide provided provides put question quite rather re reader real really recent recently reference references right said same saw say saying says second
  section see seem seems seen sense set several shall she should show showed shown shows similar similarly simple simply since six size small so some someone
  something sometimes soon sort still stuff such suppose sure table take taken takes talk talking tell ten term terms than that that’s the their them
  themselves then there there’s therefore these they they’re thing things think this those though three through thus time times to today together
  told too took toward towards tried try trying turn turns two type types under until up upon us use used useful user uses using usual usually various
  versus very via want wanted wants was wasn’t way ways we we’ll we’re we’ve well went were what what’s whatever when where whereas whether which while who whole
  whom whose why will with within without won’t work works would write written wrote yeah year years yes yet you you’ll you’re you’ve your yourself
  able according add added adding additional allow allows appear applied apply available avoid cause causes change changes check choose close compare compared
  compute consider considered contain contains create created define defined depends determine easier else’s essentially event existing expect explain fact
  follow form given help hence include included includes including increase involve involves issue later level line lines list lower matter maximum measure
  minimum move multiple original otherwise pay perform performed possible process produce read reason reduce remain represent represents require
  required requires respectively result results return returns run running say select similar single specific specify start started starting starts state step steps
  stop support term tend total treat true value values version view whose wide word words world`
    .split(/\s+/)
    .concat(
      `是在 有一 有两 哪些 默认 感到 一个 一些 一下 一样 一种 一般 一定 一直 一起 不会 不同 不是 不能 不过 不要 之一 之前 之后 之间 也就是 以上 以下 以及 以后 以前 仅仅 他们 以为 任何 但是 你们 使用 使得 例如 例子 其中
      其他 其它 其实 具有 具体 具体来说 内容 出现 利用 别的 到底 包含 包括 即可 却是 原因 双方 发生 变得 只是 只有 只要 只能 可以 可能 各个 各种 各自 同时 同样 后面 否则 因为 因此 图片 地方 大家
      大量 大约 如下 如何 如果 它们 完全 容易 对于 对应 导致 就是 就会 局部 属于 工作 已经 帮助 常常 常见 并且 并不 应该 开始 当然 形成 影响 往往 很多 得到 必须 怎么 怎样 情况 想要 意思 成为
      我们 或者 所以 所有 所谓 所示 才能 找到 指出 接下来 提供 提出 整个 文章 方便 方面 方式 无法 时候 时间 显示 是否 更多 最后 最大 最小 最终 有些 有关 有的 本节 本章 本文 某些 某个 根据 此时 此外
      正是 每个 比如 比较 没有 注意 添加 清楚 然后 然而 特别 现在 理解 由于 的话 直接 相同 相关 看到 知道 确定 称为 称作 第一 第二 第三 等等 简单 结果 继续 考虑 而且 能够 能否 自己 至少 获得 虽然 行为
      表示 表明 规定 觉得 解释 设置 说明 说明书 请求 起来 越来越 足够 较为 进行 进而 还是 还有 这个 这些 这样 这种 这里 通常 通过 造成 那么 那些 那个 那样 部分 采用 重要 问题 需要 非常 上面 下面 前面
      首先 其次 另外 主要 作为 作用 不仅 不断 今天 今年 刚刚 到了 去年 认为 表现 发现 提到 实现 选择 产生 增加 变化 存在 任意 给出 假设 定义 证明 命令 分别 包 目前为止 到目前 为止 一次 一点 两个 三个 两种 三种 连同 不够 得出 位置 左右 已知 小结 总结 本书 同学 老师 大小 以便 用来 用于 之类 其它`.split(
        /\s+/,
      ),
    ),
)

/** They name something only with another word: "voting system". */
const vague = new Set(
  'system element difference half problem model response answer object thing function method data value group bottom top side amount 算法 数据 代码 函数 方法 程序 系统 模型 功能 过程 步骤 符号 操作 指令 学生'.split(
    ' ',
  ),
)
const longestPhrase = 3
const longestName = 40
const mostTopics = 3
/** How much more often it comes up than in the texts around. */
const rareElsewhere = 2.5

/** A word that a text repeats, and its neighbours don't, says what it is about. Two of them where nothing else names it. */
export function topicsOf(
  text: string,
  others: readonly string[],
  known = '',
  /** How often a single word has to come up. */
  fewest = 5,
): readonly string[] {
  const isKnown = (phrase: string) => known.toLowerCase().includes(singular(phrase.toLowerCase()))
  const elsewhere = others.join('\n').toLowerCase()
  const things = thingsIn(`${text}\n${elsewhere}`)
  const topics = [...phrasesIn(text).entries()]
    .filter(([phrase, { times, words }]) => times >= (words > 1 ? 2 : fewest) && !isKnown(phrase))
    .filter(([phrase]) => !vague.has(phrase))
    .filter(
      ([phrase]) => !things || things.has(phrase) || things.has(phrase.slice(phrase.lastIndexOf(' ') + 1)),
    )
    .map(([phrase, { times, words, written }]) => {
      const foreign = elsewhere.split(phrase).length - 1
      const share = (times / text.length) * ((text.length + elsewhere.length) / (foreign + 0.5))
      return { phrase, written, share, weight: times * Math.log(share) * (words > 1 ? 1.5 : 1) }
    })
    .filter(({ share }) => share > rareElsewhere)
    .toSorted((one, other) => other.weight - one.weight)
    .filter(({ weight }, _, [best]) => weight > (best?.weight ?? 0) / 2)
  const chosen: typeof topics = []
  for (const topic of topics) {
    const isNew = chosen.every(
      ({ phrase }) => !phrase.includes(topic.phrase) && !topic.phrase.includes(phrase),
    )
    if (chosen.length < mostTopics && isNew) chosen.push(topic)
  }
  return chosen.map(({ written }) => written)
}

const thing =
  /(?<=\b(?:the|an?|this|that|these|those|my|your|his|her|its|our|their|some|any|each|every|of|two|three) )[\p{L}\p{N}’'-]+(?: [\p{L}\p{N}’'-]+){0,2}?(?=[^\p{L}\p{N} ]|$| (?:is|are|was|were|has|have|had|can|could|will|would|may|that|which|who|to|of|in|on|at|for|from|with|and|or|but|so|as|by|if|when|where|because|here|there|we|you|i|it|they)\b)/gu
const fewestThings = 5

/** English tells them by the words around them. "Ahead" and "becomes" are no topics, however often they are said. */
function thingsIn(text: string): ReadonlySet<string> | undefined {
  const things = new Set((text.toLowerCase().match(thing) ?? []).map(singular))
  return things.size < fewestThings ? undefined : things
}

interface Phrase {
  readonly times: number
  readonly words: number
  /** As it stands there first. */
  readonly written: string
}

/** Making one takes longer than most of the core's start. */
let wordsOf: Intl.Segmenter | undefined
const isHan = (word: string) => /^\p{Script=Han}+$/u.test(word)
const singular = (phrase: string) => phrase.replace(/(?<=[a-z]{3}[^s])s$/, '')

/** Not one of those that every text has. */
export function isNaming(word: string): boolean {
  if (commonWords.has(word.toLowerCase().replaceAll("'", '’'))) return false
  return isHan(word)
    ? word.length > 1 && (!/[的了着]/.test(word) || /^[目标]的$/.test(word))
    : /^\p{L}[\p{L}\p{N}’'-]{2,}$/u.test(word) && !/(?:ly|\p{L}{4}ing|\p{L}{3}ed)$/u.test(word)
}

const particles =
  '的了着在是有和与及或把被将从由向对于为以用到使让给比跟叫说也又都就才再先却而并则不没很更最这那其它他她们个每各上下中里内外时后前'

/** A Chinese word that the segmenter doesn't know falls into pieces, and some of them are single characters. */
export const isPiece = (segment: string | undefined) =>
  segment !== undefined && /^\p{Script=Han}$/u.test(segment) && !particles.includes(segment)

/** With the pieces put together: "定点数" comes as "定" and "点数". */
function* wordsIn(text: string): Generator<Pick<Intl.SegmentData, 'segment' | 'isWordLike'>> {
  let whole = ''
  wordsOf ??= new Intl.Segmenter('zh', { granularity: 'word' })
  for (const { segment, isWordLike } of wordsOf.segment(text)) {
    const goesOn = isPiece(segment)
      ? whole.length > 0 && whole.length < 4
      : isHan(segment) && whole.length === 1
    if (whole && !goesOn) yield { segment: whole, isWordLike: true }
    const isChinese = isHan(segment) && (segment.length > 1 || isPiece(segment))
    whole = goesOn ? whole + segment : isChinese ? segment : ''
    if (!isChinese) yield { segment, isWordLike }
  }
  if (whole) yield { segment: whole, isWordLike: true }
}

function phrasesIn(text: string): ReadonlyMap<string, Phrase> {
  const phrases = new Map<string, Phrase>()
  let run: string[] = []
  const add = () => {
    for (let from = 0; from < run.length; from++)
      for (let to = from + 1; to <= Math.min(run.length, from + longestPhrase); to++) {
        const words = run.slice(from, to)
        const written = words.reduce((whole, word) =>
          isHan(whole.at(-1) ?? '') && isHan(word) ? whole + word : `${whole} ${word}`,
        )
        const key = singular(written.toLowerCase())
        const known = phrases.get(key)
        if (written.length <= longestName)
          phrases.set(key, {
            times: (known?.times ?? 0) + 1,
            words: words.length,
            written: known?.written ?? written,
          })
      }
    run = []
  }
  for (const { segment, isWordLike } of wordsIn(text)) {
    const word = segment.replace(/[’']s$/, '')
    if (isWordLike && isNaming(segment)) run.push(word)
    else if (segment !== ' ') add()
  }
  add()
  return phrases
}

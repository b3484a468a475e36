export const unseenName = 'data-vexlan-unseen'
export const codeName = 'data-vexlan-code'
export const otherName = 'data-vexlan-other'

/** How many letters a person sees in an element, without what belongs to the page around. */
interface Amount {
  readonly letters: number
  /** Not in elements of their own. */
  readonly own: number
  readonly linked: number
  readonly code: number
}

/** Tells the text of an article from what a page has around it. */
export class SeenText {
  readonly #amounts = new Map<Element, Amount>()
  /** All that holds a part of the article, and that itself. */
  readonly #around: ReadonlySet<Element>
  /** By what holds them. */
  readonly #keptKinds = new Map<Element, ReadonlyMap<string, readonly Element[]>>()

  constructor(around: ReadonlySet<Element>) {
    this.#around = around
  }

  count(element: Element): Amount {
    let [letters, own, linked, code] = [0, 0, 0, 0]
    const isCounted = this.#around.has(element) || !isOther(element) || isWord(element)
    for (const node of isCounted ? element.childNodes : []) {
      if (node instanceof Text) own += lettersIn(node.data)
      else if (node instanceof Element) {
        const inner = this.count(node)
        letters += inner.letters
        linked += inner.linked
        code += inner.code
      }
    }
    letters += own
    const amount = {
      letters,
      own,
      // Code is no menu, however many of its names are links.
      linked: element.matches('a[href]') ? letters - code : linked,
      code: element.hasAttribute(codeName) ? letters : code,
    }
    this.#amounts.set(element, amount)
    return amount
  }

  amountOf(element: Element): Amount {
    return this.#amounts.get(element) ?? { letters: 0, own: 0, linked: 0, code: 0 }
  }

  plainLettersIn(...elements: readonly Element[]): number {
    const amounts = elements.map((element) => this.amountOf(element))
    return amounts.reduce((sum, { letters, linked }) => sum + letters - linked, 0)
  }

  /** Whether both are parts of one text: chapters, points of a list, or a paragraph beside anything. */
  isLike(other: Element, part: Element): boolean {
    if (other.localName === 'p') return this.amountOf(other).letters >= enoughLetters
    if (belonging.test(part.localName)) return belonging.test(other.localName)
    const isSameKind = other.localName === part.localName && other.className === part.className
    const chapters = [other, part].filter(isChapter).length
    // What leads into the sections has no heading.
    return isSameKind && (chapters === 2 || (chapters === 1 && part.localName === 'section'))
  }

  isHeading(element: Element): boolean {
    const heading = element.matches(headings) ? element : element.querySelector(headings)
    if (!heading || this.isCode(element)) return false
    const { letters, linked } = this.amountOf(heading)
    const all = this.amountOf(element)
    // Its number may stand beside it, as a link to it.
    const beside = all.letters - letters
    return letters > 0 && (beside === 0 || (beside < fewLetters && beside === all.linked - linked))
  }

  #isCaption(element: Element): boolean {
    const caption = element.matches(captions) ? element : element.querySelector(captions)
    if (!caption || this.amountOf(caption).letters < this.amountOf(element).letters / 2) return false
    return caption.localName === 'figcaption' || caption.parentElement?.querySelector('img') != null
  }

  /** Such as "Assignee: Ann", with a link to her. */
  #isNamedBefore(element: Element): boolean {
    const name = element.previousElementSibling
    return !!name && this.amountOf(element).letters < enoughLetters && /[:：]$/.test(flatText(name))
  }

  /** Within a paragraph, also an address on a line of its own. */
  #isInSentence(element: Element): boolean {
    const holder = element.parentElement
    if (!holder) return false
    if (holder.matches(sentences) && element.matches(words)) return true
    const { letters, own } = this.amountOf(holder)
    return own > letters / 4
  }

  /** Whether others of its kind beside it have been kept. */
  isLikeKept(element: Element): boolean {
    const { parentElement: holder, className } = element
    if (!holder || !className) return false
    let kinds = this.#keptKinds.get(holder)
    if (!kinds) {
      const kept = [...holder.children].filter((each) => this.#around.has(each))
      kinds = Map.groupBy(kept, kindOf)
      this.#keptKinds.set(holder, kinds)
    }
    return (kinds.get(kindOf(element))?.length ?? 0) > 1
  }

  isCode(element: Element): boolean {
    const { letters, code } = this.amountOf(element)
    return code > letters / 3
  }

  /** Whether something is there to be read, not to lead elsewhere or to tell who wrote it and when. */
  isText(element: Element): boolean {
    if (isOther(element)) return false
    const { letters, own, linked } = this.amountOf(element)
    if (letters === 0) return false
    if (this.isCode(element) || element.matches(notes) || this.#isLine(element)) return true
    if (this.#isNamedBefore(element)) return true
    const isLikeKept = isChapter(element) && this.isLikeKept(element)
    const isNamedChapter = isLikeKept || (element.id !== '' && isChapter(element))
    const isTable = element.localName === 'table'
    const mostLinked = element.localName === 'aside' ? 0.4 : isTable ? 0.95 : isNamedChapter ? 0.8 : 0.6
    if (linked > letters * mostLinked) return this.#holdsOnlyText(element)
    const plain = letters - linked
    if (isLikeKept || isTable || plain >= enoughLetters || isSentence(element)) return true
    if (!this.saysSomething(element)) return false
    const isParagraph = element.localName === 'p'
    if ((isParagraph || (own > 0 && linked === 0)) && plain >= fewLetters * 2) return true
    if (linked > letters * 0.3 && !isNamedChapter) return false
    if (isParagraph && plain >= fewLetters) return true
    const blocks = [...element.children].filter((child) => !child.matches(words))
    return belonging.test(element.localName) || blocks.some((block) => this.isText(block))
  }

  /** Not only links, and not who wrote the article or when. */
  saysSomething(element: Element): boolean {
    return this.plainLettersIn(element) > 0 && !aboutNames.test(element.getAttribute('class') ?? '')
  }

  #isLine(element: Element): boolean {
    const { letters, own, linked } = this.amountOf(element)
    const { localName: name, parentElement: holder } = element
    if (holder && this.#around.has(holder)) {
      const isPart = linked === 0 || (linked < letters && element.matches('p, :has(p)'))
      if (/^(dt|dd|li)$/.test(name)) return true
      if (isPart && this.saysSomething(element) && this.isLikeKept(holder)) return true
    }
    if (this.#isCaption(element) || this.#isInSentence(element)) return true
    if (/^(p|td|li|dd)$/.test(name) && own >= fewLetters + 3) return true
    return name === 'p' && letters - linked >= fewLetters && isSentence(element)
  }

  /** However many links there are in its lines, none is only a link. */
  #holdsOnlyText(element: Element): boolean {
    const filled = [...element.children].filter((child) => this.amountOf(child).letters > 0)
    if (this.amountOf(element).own > 0 || filled.length === 0) return false
    return filled.every((child) => this.plainLettersIn(child) > 0 && this.isText(child))
  }
}

export const headings = 'h1, h2, h3, h4, h5, h6'
/** Such as "Main article: …", which are mostly links. */
const notes = '[role="note"]'
const kindOf = ({ localName, className }: Element) => `${localName} ${className}`
const captions = 'figcaption, [class*="caption" i]'
function isChapter(element: Element): boolean {
  const heading = element.querySelector(headings)
  const isNamed = element.className !== '' || element.localName === 'section'
  return isNamed && heading !== null && flatText(element).startsWith(flatText(heading))
}

export const flatText = ({ textContent }: Element) => (textContent ?? '').replace(/\s+/g, ' ').trim()

const sentences = 'p, li, dt, dd, td, blockquote, figcaption, h1, h2, h3, h4, h5, h6'
const words = 'a, abbr, b, bdi, cite, code, em, i, kbd, q, s, small, span, strong, sub, sup, u, var'

/** In a sentence, whatever its name. */
export function isWord(element: Element): boolean {
  if (isUnseen(element)) return false
  for (let each = element; each.matches(words) && each.parentElement; each = each.parentElement) {
    if ([each.previousSibling, each.nextSibling].every(isFilledText)) return true
    if (each.parentElement.matches(sentences)) return hasOwnText(each.parentElement)
  }
  return false
}

const isFilledText = (node: Node | null) => node instanceof Text && node.data.trim() !== ''
const ownTexts = new WeakMap<Element, boolean>()

function hasOwnText(element: Element): boolean {
  const known = ownTexts.get(element)
  if (known !== undefined) return known
  const isFound = [...element.childNodes].some(isFilledText)
  ownTexts.set(element, isFound)
  return isFound
}

function isSentence({ textContent }: Element): boolean {
  const text = textContent?.trim() ?? ''
  return lettersIn(text) >= fewLetters && /[.?!。？！…](\s|$)|[:：]$/.test(text)
}

export const isOther = (element: Element) => element.hasAttribute(otherName)
export const isUnseen = (element: Element) => element.hasAttribute(unseenName)
/** Of short texts that say something about the article. */
const aboutNames =
  /byline|\bauth|author|date|time|meta|publish|posted|tags?\b|credit|caption|label|badge|button|count/i

/** Parts of something that is kept, however short. */
const belonging = /^(dl|dt|dd|li|table|tr|td|th|caption|figcaption|pre)$/
export const enoughLetters = 70
const fewLetters = 12

/** Ideographs are words. */
export function lettersIn(text: string): number {
  return text.replace(/\s+/g, '').length + (text.match(/[\u3040-\u9fff\uac00-\ud7af]/g)?.length ?? 0)
}
const otherParts = `nav, footer, form, button, input, select, textarea, script, style, noscript, template, iframe, dialog, svg, [id$='footer'],
  [${unseenName}], [role="navigation"], [role="search"], [role="dialog"], [role="banner"], [role="contentinfo"]`
const otherNames =
  /comment|disqus|repl(y|ies)|shar(e|ing)|social|related|recommend|newsletter|subscri|promo|advert|\bads?\b|sponsored|cookie|consent|breadcrumb|pagination|pager|\bnav|navigation|\btoc|menu|tooltip|popup|modal|rating|login|sign-?up|footer|noprint|editsection/i
export function belongsToPage(element: Element): boolean {
  if (element.matches(notes)) return false
  const isNamed = element.localName !== 'a' && !element.hasAttribute(codeName)
  const isNamedSo = isNamed && otherNames.test(element.getAttribute('class') ?? '')
  return isNamedSo || element.matches(otherParts)
}

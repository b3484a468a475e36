import {
  belongsToPage,
  codeName,
  enoughLetters,
  flatText,
  headings,
  isOther,
  isUnseen,
  isWord,
  lettersIn,
  otherName,
  SeenText,
  unseenName,
} from './seen_text.ts'

const placeName = 'data-vexlan-place'

/**
 * What finds the article throws out whatever has a suspicious name, few commas or many links: the chapter "Sponsoring
 * packages", a note in its box, the line that declares a function. So it only says where the article is. What stands
 * there belongs to it, in the order of the page, unless it is made of links or of something else that a page has around
 * its texts.
 */
export class WholeArticle {
  readonly #page: Document
  /** What has come into the article, by its place in the page. */
  readonly #kept = new Map<string, Element>()
  /** All that holds something kept or the title, and that itself. */
  readonly #around = new Set<Element>()
  readonly #seen = new SeenText(this.#around)
  /** What finds the article puts text into new paragraphs, which have no place. */
  readonly #rewritten = new Set<string>()
  /** All in it belongs to the article, before the first kept part and behind the last one too. */
  #text: Element | undefined
  /** What holds chapters, each with a name to link to. Little in it is there for something else. */
  #manual: Element | undefined
  /** From the title to the last kept part. */
  #from = Infinity
  #to = -1
  #title: Element | undefined
  /** Notes and what else is there as a whole, though it was not kept. */
  readonly #taken = new Set<Element>()
  #waiting: Element[] = []

  /** Marks elements of the copy, which is about to be taken apart. */
  constructor(page: Document, copy: Document) {
    this.#page = copy
    const shown = [...page.querySelectorAll('body *')]
    // Some pages stay hidden until their scripts have run.
    const isSeen = shown.some((element) => element.matches('p') && element.checkVisibility(visibly))
    const isAllCode = monospace.test(getComputedStyle(page.body).fontFamily)
    for (const [at, element] of [...copy.querySelectorAll('body *')].entries()) {
      const original = shown[at]
      if (!original) break
      if (drawsOther(original) || isForKeysOnly(original)) element.replaceChildren()
      if (isSeen && !original.checkVisibility(visibly)) element.setAttribute(unseenName, '')
      else if (!isAllCode && monospace.test(getComputedStyle(original).fontFamily))
        element.setAttribute(codeName, '')
    }
  }

  /** The document to find the article in. */
  takeApart(): Document {
    for (const link of this.#page.querySelectorAll(besideText)) {
      if (link.localName !== 'a' || /^[¶#§🔗\s\p{Co}]+$/u.test(link.textContent ?? '')) link.remove()
    }
    // Those that only name a place often go on to the end of the page, and what is all link is taken for a menu.
    for (const word of this.#page.querySelectorAll(`a:not([href]), ${unknownWords}`)) {
      const span = this.#page.createElement('span')
      for (const { name, value } of word.attributes) span.setAttribute(name, value)
      span.append(...word.childNodes)
      word.replaceWith(span)
    }
    for (const [at, element] of [...this.#page.querySelectorAll('body *')].entries()) {
      element.setAttribute(placeName, String(at))
      if (belongsToPage(element)) element.setAttribute(otherName, '')
    }
    const apart = this.#page.cloneNode(true) as Document
    // Beside the page's text that is help or a menu, which would be found in place of a short text.
    const isMarked = apart.querySelector(`main:not([${unseenName}])`)
    const hidden = isMarked ? apart.querySelectorAll(`[${unseenName}]:not(${stayingHidden})`) : []
    for (const element of hidden) element.remove()
    return apart
  }

  /** Fills what was found with all that belongs to it. */
  complete(found: Element, isTitle: (heading: Element) => boolean): void {
    const { body } = this.#page
    removeUnseenLabels(found)
    for (const element of found.querySelectorAll(`[${placeName}]`)) {
      this.#kept.set(element.getAttribute(placeName) ?? '', element)
      element.removeAttribute(otherName)
    }
    for (const element of this.#page.querySelectorAll(`[${placeName}]`)) {
      if (!this.#keptFor(element)) continue
      this.#from = Math.min(this.#from, placeOf(element))
      this.#to = placeOf(element)
      this.#markAround(element)
    }
    if (this.#to < 0) return
    this.#findNotes()
    for (const element of found.querySelectorAll(`:not([${placeName}])`))
      this.#rewritten.add(flatText(element))
    for (const each of [body, found]) this.#seen.count(each)
    const heart = this.#findHeart()
    this.#takeEnd(heart)
    this.#text = this.#findText(heart)
    const above = [...body.querySelectorAll(headings)].filter(
      (heading) => placeOf(heading) < this.#from && this.#seen.amountOf(heading).letters > 0,
    )
    const highest = above.filter(({ localName }) => localName === 'h1')
    const heading = highest.find(isTitle) ?? above.find(isTitle)
    this.#title = heading ?? this.#findLine(isTitle)
    const start = this.#title ?? (highest.length === 1 ? highest[0] : undefined)
    if (start) this.#markAround(start.parentElement ?? start)
    const text = this.#text ?? heart
    const around = text.parentElement === body ? text : (text.parentElement ?? text)
    // Some manuals say what a page is about above its only heading.
    const first = heading ?? around
    this.#from = Math.min(placeOf(first), placeOf(start ?? first))
    const holder = found.firstElementChild ?? found
    holder.replaceChildren(...this.#partsOf(body))
    for (const heading of this.#waiting) heading.remove()
    for (const name of [placeName, unseenName, codeName, otherName])
      for (const element of holder.querySelectorAll(`[${name}]`)) element.removeAttribute(name)
  }

  /** Some texts end with a table, a list or code, which the last paragraph leads to. */
  #takeEnd(heart: Element): void {
    const last = [...heart.children].findLast((child) => this.#around.has(child))
    const end = last?.nextElementSibling
    if (!end?.matches('table, pre, dl, ol, ul') || isOther(end)) return
    const { letters, linked } = this.#seen.amountOf(end)
    if (letters > 0 && linked === 0) this.#takeWhole(end)
  }

  /** Some titles are only drawn as headings. */
  #findLine(isTitle: (heading: Element) => boolean): Element | undefined {
    return [...this.#page.querySelectorAll('div, p, span, strong')].findLast((line) => {
      const { letters, own } = this.#seen.amountOf(line)
      return placeOf(line) < this.#from && own > 0 && own === letters && isTitle(line)
    })
  }

  /** Numbers and signs in the text point to notes, mostly below it, and notes back to the text. */
  #findNotes(): void {
    for (const mark of this.#page.querySelectorAll('a[href^="#"]')) {
      const text = flatText(mark)
      const leadsBack = backMark.test(text)
      if (placeOf(mark) < this.#from || !(leadsBack || noteMark.test(text))) continue
      const name = mark.getAttribute('href')?.slice(1) ?? ''
      const target = this.#page.getElementById(name) ?? this.#page.getElementsByName(name)[0]
      if (!target || placeOf(target) < this.#from || leadsBack !== placeOf(target) < placeOf(mark)) continue
      const note = (leadsBack ? mark : target).closest('li, p, dd, td, div, aside')
      if (!note || this.#around.has(note) || isOther(note)) continue
      this.#takeWhole(note)
      this.#to = Math.max(this.#to, placeOf(note))
    }
  }

  #takeWhole(element: Element): void {
    this.#taken.add(element)
    this.#markAround(element)
  }

  #markAround(element: Element): void {
    for (let each: Element | null = element; each && !this.#around.has(each); each = each.parentElement)
      this.#around.add(each)
  }

  #keptFor(element: Element): Element | undefined {
    return this.#kept.get(element.getAttribute(placeName) ?? '')
  }

  /** The smallest element with everything that was found. */
  #findHeart(): Element {
    let heart: Element = this.#page.body
    for (;;) {
      const [inner, ...others] = [...heart.children].filter((child) => this.#around.has(child))
      if (!inner || others.length > 0 || this.#keptFor(heart)) return heart
      heart = inner
    }
  }

  /** Of a manual, only the longest chapter is found, or a table: the others stand beside it. */
  #findText(heart: Element): Element | undefined {
    const lost = [...heart.children].filter((child) => !this.#around.has(child) && this.#seen.isText(child))
    if (heart.querySelectorAll(namedChapters).length > 1) this.#manual = heart
    const isWhole = hasChapters(heart) || lost.some((child) => this.#seen.isLikeKept(child))
    let part = heart
    let text = isWhole ? heart : undefined
    for (let holder = part.parentElement; holder?.closest('body'); holder = holder.parentElement) {
      const others = [...holder.children].filter((child) => child !== part && this.#seen.isText(child))
      const isSmall = this.#seen.plainLettersIn(...others) > this.#seen.plainLettersIn(part)
      const isMore = others.some((other) => this.#seen.isCode(other) || this.#seen.isLike(other, part))
      if (isSmall || isMore || hasChapters(holder)) text = holder
      else if (this.#seen.plainLettersIn(...others) >= enoughLetters) break
      part = holder
    }
    return text
  }

  /** What belongs to the article in an element: all of it, or what was kept and what stands with that. */
  #partsOf(element: Element, { isTaken = false, isInKept = false } = {}): Node[] {
    const parts: Node[] = []
    let isWithin = isTaken || isInKept || this.#isWithin(element)
    for (const node of element.childNodes) {
      if (node instanceof Element) isWithin ||= placeOf(node) >= this.#from
      else if (node instanceof Text && isWithin) parts.push(node.cloneNode())
      const part = node instanceof Element && this.#partFor(node, isTaken, isInKept)
      if (part) parts.push(part)
    }
    return parts
  }

  #partFor(element: Element, isTaken: boolean, isInKept: boolean): Element | undefined {
    if (element === this.#title) return undefined
    const isAround = this.#around.has(element)
    if (!isAround && (isUnseen(element) || (isOther(element) && !isWord(element)))) return undefined
    const isWithin = isInKept || this.#isWithin(element)
    const isLost = !isAround && !isTaken
    if (isLost && !(isWithin && this.#belongs(element))) return undefined
    const kept = this.#keptFor(element)
    const part =
      kept && this.#seen.amountOf(kept).letters >= this.#seen.amountOf(element).letters
        ? kept
        : this.#copyOf(element, {
            isTaken: isTaken || isLost || this.#taken.has(element),
            isInKept: isInKept || kept !== undefined,
          })
    if (isLost && this.#seen.isHeading(element)) this.#wait(part)
    else if (!isAround || part === kept) this.#waiting = []
    return part
  }

  #copyOf(element: Element, manner: { isTaken: boolean; isInKept: boolean }): Element {
    // Whole pages stand in forms, and readers pass over those.
    const isForm = element.localName === 'form'
    const part = isForm ? this.#page.createElement('div') : (element.cloneNode(false) as Element)
    part.append(...this.#partsOf(element, manner))
    return part
  }

  /** Lost headings only come back with what stands below them. */
  #wait(heading: Element): void {
    const rank = rankOf(heading)
    for (const other of this.#waiting) if (rankOf(other) >= rank) other.remove()
    this.#waiting = [...this.#waiting.filter((other) => rankOf(other) < rank), heading]
  }

  #isWithin(element: Element): boolean {
    const place = placeOf(element)
    return this.#text?.contains(element) === true || (place >= this.#from && place < this.#to)
  }

  #belongs(element: Element): boolean {
    return (
      isWord(element) ||
      this.#rewritten.has(flatText(element)) ||
      this.#seen.isHeading(element) ||
      this.#seen.isText(element) ||
      (this.#manual?.contains(element) === true && this.#seen.saysSomething(element))
    )
  }
}

const visibly = { visibilityProperty: true }
const monospace = /mono|courier|consol|menlo/i

/** What finds the article ends a paragraph at these. */
const unknownWords = 'acronym, bdi, big, nobr, s, strike, tt, u'

/** Beside a heading stand links to itself and to its editor, and on code what copies it. */
const besideText =
  ':is(h1, h2, h3, h4, h5, h6, dt, caption, figcaption) a[href*="#"], .mw-editsection, [class*="copybutton"]'

const stayingHidden = 'main *, :has(main), script, noscript, noscript *'

const namedChapters = ':is(h2, h3):is([id], section[id] > *, :has(a[href^="#"]))'

/** Of manuals, each can be linked to. */
function hasChapters(holder: Element): boolean {
  const chapters = ':is(h2, h3)[id], :has(> :is(h2, h3)[id]:first-child)'
  return [...holder.children].filter((child) => child.matches(chapters)).length > 1
}

function rankOf(element: Element): number {
  const heading = element.matches(headings) ? element : element.querySelector(headings)
  return Number(heading?.localName[1])
}

/** Such as "Copy", which only comes under the pointer. What somebody can open stays. */
function removeUnseenLabels(article: Element): void {
  for (const element of article.querySelectorAll(`:not([${unseenName}]) > [${unseenName}]`)) {
    const letters = lettersIn(element.textContent ?? '')
    const canBeOpened = element.localName !== 'summary' && element.closest('details:not([open])') !== null
    if (letters > 0 && letters < enoughLetters / 2 && !canBeOpened) element.remove()
  }
}

/** Such as "[12]", "b" or "*". */
const noteMark = /^[[(]?(\d{1,3}|\p{L}|\*{1,3}|[†‡§])[\])]?$/u

const backMark = /^[[(]?[\^↑↩↵⏎⤴]\ufe0e?[\])]?$/u

/** Some elements show a mark in place of what they hold. */
function drawsOther(element: Element): boolean {
  if (!element.shadowRoot) return false
  const range = element.ownerDocument.createRange()
  range.selectNodeContents(element)
  return range.getClientRects().length === 0
}

/** Links that lead past a menu are drawn too small to be seen until the keyboard comes to them. */
function isForKeysOnly(element: Element): boolean {
  return (
    element instanceof HTMLAnchorElement &&
    (element.getAttribute('href') ?? '').startsWith('#') &&
    element.textContent.trim() !== '' &&
    element.offsetWidth <= 1 &&
    element.offsetHeight <= 1 &&
    element.checkVisibility()
  )
}

const placeOf = (element: Element) => Number(element.getAttribute(placeName))

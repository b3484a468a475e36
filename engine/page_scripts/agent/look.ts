import type { FrameLine, FrameLook, FrameLookWish, Sight } from '../../../protocol/agent_page_words.ts'
import { cutText } from '../../../protocol/page_lengths.ts'
import { isFormula, sourceOfFormula } from '../formula_source.ts'
import { describe, nameOf, plain } from './describe.ts'
import { drawnChildren, shadowOf, suspectRoot } from './drawn_tree.ts'
import { frameIdOf } from './frames.ts'
import { secretTexts } from './secret_fields.ts'
import { isUsable, looksClickable } from './usable.ts'

const mostLines = 400
const longestBlock = 2000
/** Deeper than any page that means well, and less than our own scripts can follow. */
const deepest = 1000
const shortestSecret = 3
const entries = new Set('tr li p h1 h2 h3 h4 h5 h6 dt dd option'.split(' '))
const highestEntry = 150
const silent = new Set('SCRIPT STYLE TEMPLATE NOSCRIPT HEAD LINK META'.split(' '))

/** What is written in one row, paragraph or the like, with the things that can be used there. */
interface Block {
  /** One for each cell or part of the text. */
  readonly texts: string[]
  readonly things: FrameLine[]
  /** Whether it has text of its own, outside the elements listed in `things`. */
  hasOwnText: boolean
  readonly isRow: boolean
}

/** Everything that a person would see of the frame now, or all that holds some words. */
export function look({ sight = wholeSight(), search }: FrameLookWish) {
  return new Look(sight, search?.toLowerCase()).read()
}

function wholeSight(): Sight {
  return { left: 0, top: 0, right: innerWidth, bottom: innerHeight }
}

class Look {
  readonly #sight: Sight
  readonly #search: string | undefined
  readonly #lines: FrameLine[] = []
  #above = 0
  #below = 0
  #lastCounted: Element | undefined
  #block: Block = newBlock(false)

  constructor(sight: Sight, search: string | undefined) {
    this.#sight = sight
    this.#search = search
  }

  read(): Pick<FrameLook, 'lines' | 'above' | 'below'> {
    if (document.body) this.#readElement(document.body, this.#sight, 0)
    this.#endBlock()
    const secrets = secretTexts().filter(({ length }) => length >= shortestSecret)
    const withoutSecrets = (line: FrameLine) =>
      typeof line === 'string' ? secrets.reduce((text, secret) => text.replaceAll(secret, '•••'), line) : line
    return { lines: this.#lines.map(withoutSecrets), above: this.#above, below: this.#below }
  }

  #readElement(element: Element, around: Sight, depth: number): void {
    if (silent.has(element.tagName) || depth > deepest) return
    if (element.getAttribute('aria-hidden') === 'true') return
    const box = element.getBoundingClientRect()
    if (box.width === 0 && box.height === 0 && !element.checkVisibility()) {
      if (getComputedStyle(element).display !== 'contents') return
    }
    const isSeen = this.#search !== undefined || touches(box, around)
    // What is in it stands there too: looking at each part of a long list would take too long.
    if (!isSeen && isEntry(element, box)) {
      this.#count(element, box, around)
      return
    }
    const formula = isFormula(element) && sourceOfFormula(element)
    if (formula) {
      if (!isSeen) this.#count(element, box, around)
      else if (isShown(element)) this.#tell(formula)
    } else if (isUsable(element)) {
      if (!isSeen) this.#count(element, box, around)
      else if (isVisible(element)) this.#readThing(element, around, depth)
    } else if (!isSeen) this.#readChildren(element, box, around, depth)
    else if (element.localName === 'iframe' || frameIdOf(element) !== undefined) this.#readFrame(element, box)
    else if (element.localName === 'img' || element.getAttribute('role') === 'img') this.#readImage(element)
    else this.#readPart(element, box, around, depth)
  }

  #readPart(element: Element, box: DOMRect, around: Sight, depth: number): void {
    suspectRoot(element)
    const style = getComputedStyle(element)
    const { display, overflow } = style
    if (looksClickable(element, style)) {
      this.#readThing(element, around, depth)
      return
    }
    // Its words are told with its field.
    if (element instanceof HTMLLabelElement && element.control) {
      this.#readThingsIn(element, around, depth)
      return
    }
    // What only screen readers are to have is cut off so small: often it is the very field that a drawing stands for.
    const isCutAway = box.width <= 2 && box.height <= 2
    const within = overflow === 'visible' || isCutAway ? around : common(around, box)
    // Old pages stand as a whole in one row.
    const isLow = box.height < (around.bottom - around.top) / 2
    const isRow = isLow && (element.localName === 'tr' || element.getAttribute('role') === 'row')
    const isCell = display === 'table-cell' || /^(grid)?cell$/.test(element.getAttribute('role') ?? '')
    const isApart = isRow || (!this.#block.isRow && !/^(inline|contents|none)/.test(display) && !isCell)
    if (!isApart) {
      if (isCell && this.#block.texts.length > 0) this.#block.texts.push('|')
      this.#readChildren(element, box, within, depth)
      return
    }
    const outer = this.#block
    this.#endBlock()
    this.#block = newBlock(isRow)
    const level = /^H([1-6])$/.exec(element.tagName)?.[1]
    if (level) {
      this.#block.texts.push(`heading ${level}:`)
      this.#block.hasOwnText = true
    }
    this.#readChildren(element, box, within, depth)
    this.#endBlock()
    this.#block = newBlock(outer.isRow)
  }

  #readChildren(element: Element, box: DOMRect, around: Sight, depth: number): void {
    for (const child of drawnChildren(element)) {
      if (child instanceof Element) this.#readElement(child, around, depth + 1)
      else if (child instanceof Text && child.data.trim() !== '') this.#readText(child, element, box, around)
    }
  }

  #readText(text: Text, parent: Element, box: DOMRect, around: Sight): void {
    if (this.#search === undefined) {
      // Only where the element is partly in sight does it matter where in it the text stands.
      const place = isWithin(box, around) || !touches(box, around) ? box : boxOfText(text)
      if (place.width === 0 || place.height === 0) return
      if (!touches(place, around)) {
        this.#count(parent, place, around)
        return
      }
    }
    if (isShown(parent)) this.#tell(text.data)
  }

  #tell(text: string): void {
    this.#block.texts.push(plain(text))
    this.#block.hasOwnText = true
  }

  #readThing(element: Element, around: Sight, depth: number): void {
    this.#block.things.push(describe(element))
    // Links stand in sentences.
    if (element.localName === 'a') this.#block.texts.push(nameOf(element))
    if (element.childElementCount === 0 && !shadowOf(element)) return
    // A card that is a link may hold buttons; its words have been told with its name.
    const { texts, hasOwnText } = this.#block
    const told = texts.length
    this.#readThingsIn(element, around, depth + 1)
    texts.length = told
    this.#block.hasOwnText = hasOwnText
  }

  #readThingsIn(element: Element, around: Sight, depth: number): void {
    if (depth > deepest || element.localName === 'select') return
    for (const child of drawnChildren(element)) {
      if (!(child instanceof Element) || silent.has(child.tagName) || isFormula(child)) continue
      if (isUsable(child)) {
        if (touches(child.getBoundingClientRect(), around) && isVisible(child))
          this.#readThing(child, around, depth)
      } else this.#readThingsIn(child, around, depth + 1)
    }
  }

  #readImage(element: Element): void {
    const name = nameOf(element)
    if (name === '') return
    this.#block.texts.push(`(image: ${name})`)
    this.#block.hasOwnText = true
  }

  #readFrame(element: Element, box: DOMRect): void {
    const frameId = frameIdOf(element)
    if (frameId === undefined) return
    const { left, top } = innerBox(element, box)
    const { left: l, top: t, right, bottom } = common(this.#sight, box)
    const sight = { left: l - left, top: t - top, right: right - left, bottom: bottom - top }
    this.#block.things.push({ frameId, indent: '', sight })
  }

  /** One for each row or paragraph. */
  #count(element: Element, { bottom }: DOMRect, { top }: Sight): void {
    const counted = element.closest('tr, li, [role="row"]') ?? element
    if (counted === this.#lastCounted) return
    this.#lastCounted = counted
    if (bottom <= top) this.#above++
    else this.#below++
  }

  #endBlock(): void {
    const { texts, things, hasOwnText } = this.#block
    this.#block = newBlock(this.#block.isRow)
    const text = hasOwnText ? cutText(texts.join(' ').trim(), longestBlock) : ''
    const indent = text === '' ? '' : '  '
    const lines = [
      ...(text === '' ? [] : [text]),
      ...things.map((thing) => (typeof thing === 'string' ? indent + thing : { ...thing, indent })),
    ]
    const isWanted = (line: FrameLine) =>
      this.#search === undefined || typeof line !== 'string' || line.toLowerCase().includes(this.#search)
    // A row that holds the words is told with all that can be done there.
    const told = text !== '' && isWanted(text) ? lines : lines.filter(isWanted)
    const room = mostLines - this.#lines.length
    this.#lines.push(...told.slice(0, room))
    this.#below += Math.max(told.length - room, 0)
  }
}

const newBlock = (isRow: boolean): Block => ({ texts: [], things: [], hasOwnText: false, isRow })

function boxOfText(text: Text): DOMRect {
  const range = document.createRange()
  range.selectNodeContents(text)
  return range.getBoundingClientRect()
}

/** Without its border. */
function innerBox(element: Element, { left, top }: DOMRect): { readonly left: number; readonly top: number } {
  return { left: left + element.clientLeft, top: top + element.clientTop }
}

/** One of a list or a paragraph, with nothing that reaches out of it. */
function isEntry(element: Element, { height }: DOMRect): boolean {
  if (height === 0) return false
  return entries.has(element.localName) || (height <= highestEntry && element.scrollHeight <= height + 1)
}

const isShown = (element: Element) =>
  element.checkVisibility({ visibilityProperty: true, opacityProperty: true })

const isVisible = (element: Element) => element.checkVisibility({ visibilityProperty: true })

const touches = ({ left, top, right, bottom }: Sight, sight: Sight) =>
  right > sight.left && left < sight.right && bottom > sight.top && top < sight.bottom

const isWithin = ({ left, top, right, bottom }: Sight, sight: Sight) =>
  left >= sight.left && top >= sight.top && right <= sight.right && bottom <= sight.bottom

const common = (one: Sight, other: Sight): Sight => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
})

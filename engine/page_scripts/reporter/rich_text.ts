import { editorsInParts, isAllInParts } from './editor_parts.ts'
import { removeUnsafe } from './unsafe_attributes.ts'
import { wrapsText, writeAsSaved } from './wrapped_text.ts'

/** What stands in an editor: its lines, and the same with its form. */
export interface RichText {
  readonly text: string
  readonly html: string
}

const blocks =
  'p, div, li, ul, ol, dl, dt, dd, h1, h2, h3, h4, h5, h6, blockquote, pre, table, tr, hr, figure'
const neverKept =
  'script, style, link, meta, base, template, iframe, object, embed, svg, canvas, video, audio, button, [hidden], input:is([type=hidden], [type=password])'
/** Many editors put these into an empty line, to have a place for the caret. */
export const invisible = /[\u200b\ufeff]/g

/** Editors for long programs hold only the lines around those in sight: the others would be lost. */
export function isWhole(editor: HTMLElement): boolean {
  return editor.querySelector('.cm-gap') === null && isAllInParts(editor)
}

export function readRichText(editor: HTMLElement): RichText {
  // There nothing loads, and no element of the page's own making comes to life.
  const elsewhere = document.implementation.createHTMLDocument()
  const copy = elsewhere.importNode(editor, true)
  const copies = [...copy.querySelectorAll('*')]
  for (const [index, element] of [...editor.querySelectorAll('*')].entries())
    if (isOnlyShown(element)) copies[index]?.remove()
  for (const element of copy.querySelectorAll(neverKept)) element.remove()
  if (editor.matches(wrapsText)) writeAsSaved(copy)
  writeLists(copy)
  writeParagraphs(copy)
  // Those of its parts are the editor's own.
  for (const part of copy.querySelectorAll('[contenteditable]')) part.removeAttribute('id')
  for (const element of copy.querySelectorAll('*')) {
    removeUnsafe(element)
    if (element.matches('img:not([src])')) element.remove()
  }
  const texts = elsewhere.createTreeWalker(copy, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    text.data = text.data.replace(invisible, '')
  }
  const isAsTyped = getComputedStyle(editor).whiteSpaceCollapse.startsWith('preserve')
  return { text: linesOf(copy, isAsTyped).replace(/\n$/, ''), html: copy.innerHTML }
}

/** Such as what an editor says while it is empty. */
function isOnlyShown(element: Element): boolean {
  if (element.matches('[role=button]')) return !element.parentElement?.isContentEditable
  return (
    element.getAttribute('contenteditable') === 'false' && getComputedStyle(element).userSelect === 'none'
  )
}

/** Some editors draw the points and numbers of a list themselves. */
function writeLists(copy: Element): void {
  for (const mark of copy.querySelectorAll('div > [contenteditable=false]:first-child')) {
    const [, point, number] = /^\s*(?:([•◦▪■○])|(\d+)[.)]?)\s*$/.exec(mark.textContent ?? '') ?? []
    const line = mark.parentElement
    if (!line || !(point || number)) continue
    mark.remove()
    const item = copy.ownerDocument.createElement('li')
    item.append(...line.childNodes)
    const name = point ? 'ul' : 'ol'
    const before = line.previousElementSibling
    const list = before?.localName === name ? before : copy.ownerDocument.createElement(name)
    list.append(item)
    line.replaceWith(...(list === before ? [] : [list]))
  }
}

/** Where each is edited by itself, only that tells it from the boxes around. */
function writeParagraphs(copy: Element): void {
  for (const box of copy.querySelectorAll('div[contenteditable=true]')) {
    const paragraph = copy.ownerDocument.createElement('p')
    paragraph.append(...box.childNodes)
    box.replaceWith(paragraph)
  }
}

function linesOf(root: Node, isAsTyped: boolean): string {
  let lines = ''
  const endLine = () => {
    if (lines !== '' && !lines.endsWith('\n')) lines += '\n'
  }
  const visit = (node: Node) => {
    if (node instanceof Text) lines += isAsTyped ? node.data : node.data.replace(/\s*\n\s*/g, ' ')
    else if (node instanceof HTMLBRElement) lines += '\n'
    else {
      const isBlock = node instanceof Element && node.matches(blocks)
      if (isBlock) endLine()
      for (const child of node.childNodes) visit(child)
      if (isBlock) endLine()
    }
  }
  visit(root)
  return lines
}

/** Without the keyboard, most editors take a text only beside the one that is there. */
export function isReadyForText(editor: HTMLElement): boolean {
  return isWhole(editor) && (document.hasFocus() || readRichText(editor).text === '')
}

/** Such editors write on in the kind of line where the old text began. */
const writesOn = `${wrapsText}, .ck-content:has(> :is(ul, ol):first-child)`

let entering: Promise<unknown> = Promise.resolve()

/**
 * As if pasted over all that stands there: editors with a text of their own hear of nothing else, and would send the old one.
 * Between the steps they may draw, but no key of the person can come: the keyboard is back by then.
 */
export function enterRichText(editor: HTMLElement, given: RichText): void {
  entering = entering.then(async () => {
    const selection = editor.ownerDocument.getSelection()
    if (!selection) return
    const giveBack = borrowKeyboard(editor)
    await selectAll(editor, selection)
    if (editor.matches('.mce-content-body')) beginWithPlainLine(editor, selection)
    if (editor.matches(writesOn) && !selection.isCollapsed) {
      pasteInto(editor, selection, { text: '', html: '' })
      await undefined
      // It still points at what has gone.
      selection.removeAllRanges()
    }
    // Such an editor takes a wide margin for an empty line.
    const html = editor.matches('.ql-editor')
      ? given.html.replace(/<[ou]l\b/g, '$& style="margin:0"')
      : given.html
    pasteInto(editor, selection, { ...given, html })
    await undefined
    giveBack()
  })
}

/** Some editors take the keyboard only a moment after they have got a text. */
const takesKeyboardMs = 500

function borrowKeyboard(editor: HTMLElement): () => void {
  const { scrollingElement } = document
  const left = scrollingElement?.scrollLeft
  const top = scrollingElement?.scrollTop
  const holder = keyboardHolder()
  const selection = holder?.ownerDocument.getSelection()
  const { anchorNode = null, anchorOffset = 0, focusNode = null, focusOffset = 0 } = selection ?? {}
  const giveBack = () => {
    scrollingElement?.scrollTo({ left, top, behavior: 'instant' })
    if (!holder || holder === editor) return
    editor.blur()
    const { activeElement } = holder.ownerDocument
    if (activeElement !== holder) (activeElement as HTMLElement | null)?.blur()
    selection?.removeAllRanges()
    if (anchorNode && focusNode) selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
    holder.focus({ preventScroll: true })
  }
  return () => {
    giveBack()
    const end = new AbortController()
    const { signal } = end
    editor.addEventListener('focus', giveBack, { signal })
    for (const type of ['pointerdown', 'keydown'])
      editor.ownerDocument.addEventListener(type, () => end.abort(), { capture: true, signal })
    setTimeout(() => end.abort(), takesKeyboardMs)
  }
}

/** Perhaps in the page around. */
function keyboardHolder(): HTMLElement | null {
  let place: Window = window
  while (!place.document.hasFocus() && place.frameElement) place = place.parent
  const { activeElement } = place.document
  const inner = (activeElement as Partial<HTMLIFrameElement> | null)?.contentDocument?.activeElement
  return (inner ?? activeElement) as HTMLElement | null
}

async function selectAll(editor: HTMLElement, selection: Selection): Promise<void> {
  const firstLine = readRichText(editor).text === '' ? firstPlace(editor) : undefined
  if (document.hasFocus()) editor.focus({ preventScroll: true })
  // Some answer the first time with a selection of their own.
  for (let round = 0; round < 2; round++) {
    selection.removeAllRanges()
    // Several would leave an empty line behind.
    if (firstLine) selection.collapse(firstLine)
    else selection.selectAllChildren(editor)
    if (round > 0) editor.ownerDocument.dispatchEvent(new Event('selectionchange'))
    await undefined
  }
}

function firstPlace(node: Node): Node {
  const { firstChild } = node
  return firstChild && firstChild.nodeName !== 'BR' ? firstPlace(firstChild) : node
}

/** Otherwise all that comes would stand in the heading, list or quotation that was first. */
function beginWithPlainLine(editor: HTMLElement, selection: Selection): void {
  // Some have a place of their own for what is pasted.
  if (selection.isCollapsed || !editor.contains(selection.anchorNode)) return
  editor.prepend(editor.ownerDocument.createElement('br'))
  selection.selectAllChildren(editor)
}

/** With the events of the engine, and what it does itself when nobody else has done it. */
function pasteInto(editor: HTMLElement, selection: Selection, { text, html }: RichText): void {
  const dataTransfer = new DataTransfer()
  const [type, inputType] = html === '' ? ['cut', 'deleteByCut'] : ['paste', 'insertFromPaste']
  if (html !== '') {
    dataTransfer.setData('text/html', html)
    dataTransfer.setData('text/plain', text)
    // Such an editor takes styles only from itself.
    dataTransfer.setData('x-tinymce/html', html)
  }
  const init = { bubbles: true, cancelable: true, composed: true }
  if (!editor.dispatchEvent(new ClipboardEvent(type, { ...init, clipboardData: dataTransfer }))) return
  if (!tellOfInput(editor, selection, inputType, dataTransfer)) return
  // The engine would put all of it into the first.
  if (editor.closest(editorsInParts)) return
  const { ownerDocument: page } = editor
  if (html === '') {
    page.execCommand('delete')
    return
  }
  beginWithPlainLine(editor, selection)
  if (!insertHtml(page, html)) page.execCommand('insertText', false, text)
}

/** Answers whether the engine is to do it. */
function tellOfInput(
  editor: HTMLElement,
  selection: Selection,
  inputType: string,
  dataTransfer: DataTransfer | null = null,
): boolean {
  const targetRanges = selection.rangeCount > 0 ? [new StaticRange(selection.getRangeAt(0))] : []
  const init = { bubbles: true, cancelable: true, composed: true, inputType, dataTransfer, targetRanges }
  return editor.dispatchEvent(new InputEvent('beforeinput', init))
}

function insertHtml(page: Document, html: string): boolean {
  try {
    return page.execCommand('insertHTML', false, html)
  } catch {
    // The page demands Trusted Types.
    return false
  }
}

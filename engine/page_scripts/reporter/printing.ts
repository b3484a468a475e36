import { report, world } from '../world.ts'

const drawnElsewhere = new Set<Element>()
const mark = 'data-left-out'
let sheet: CSSStyleSheet | undefined
let arePictured = false

/**
 * On the paper of a page view, the engine waits without end for what other processes draw. So their frames are left empty
 * there, whoever prints the page, and pictures lie over them.
 */
world.answer('drawnElsewhere', (value) => {
  const { element, isElsewhere } = value as { readonly element: Element; readonly isElsewhere: boolean }
  if (isElsewhere) drawnElsewhere.add(element)
  else if (drawnElsewhere.delete(element)) element.removeAttribute(mark)
  for (const frame of drawnElsewhere) if (!frame.isConnected) drawnElsewhere.delete(frame)
  addEventListener('beforeprint', leaveOut)
})

world.answer('framesArePictured', () => {
  arePictured = true
})
addEventListener('afterprint', () => {
  arePictured = false
})

function leaveOut(): void {
  if (!sheet) {
    sheet = new CSSStyleSheet({ media: 'print' })
    sheet.replaceSync(`[${mark}] { visibility: hidden !important }`)
  }
  for (const frame of drawnElsewhere) {
    frame.setAttribute(mark, '')
    const { adoptedStyleSheets } = frame.getRootNode() as Document | ShadowRoot
    if (!adoptedStyleSheets.includes(sheet)) adoptedStyleSheets.push(sheet)
  }
  if (drawnElsewhere.size > 0 && !arePictured) report('framesLeftOut', null)
}

addEventListener('beforeprint', () => report('printing', true))
addEventListener('afterprint', () => report('printing', false))

/** The frame with the keyboard. */
world.answer('activeFrame', () => [frameAt((root) => root.activeElement)].filter(Boolean))

/** The frame that is most of what the page shows. */
world.answer('mainFrame', () => {
  const frame = frameAt((root) => root.elementFromPoint(innerWidth / 2, innerHeight / 2))
  if (!frame) return []
  const { scrollWidth, scrollHeight } = document.documentElement
  return frame.clientWidth * frame.clientHeight > (scrollWidth * scrollHeight) / 2 ? [frame] : []
})

function frameAt(
  find: (root: DocumentOrShadowRoot) => Element | null,
  root: DocumentOrShadowRoot = document,
): Element | undefined {
  const element = find(root)
  if (element?.shadowRoot && element.shadowRoot !== root) return frameAt(find, element.shadowRoot)
  return element?.matches('iframe, frame, embed, object') ? element : undefined
}

const begunWithinMs = 1000
let isKeyExpected = false
let begun: Promise<boolean> | undefined

/** Where text is selected, the engine is about to get its own key for printing. */
world.answer('expectPrintKey', () => {
  if (!hasSelectedText()) return false
  isKeyExpected = true
  addEventListener('keyup', tellOfSelection, { capture: true, once: true })
  begun = new Promise<boolean>((resolve) => {
    addEventListener('beforeprint', () => resolve(true), { once: true })
    setTimeout(() => resolve(false), begunWithinMs)
  }).finally(() => {
    isKeyExpected = false
  })
  return true
})

world.answer('hasBegunToPrint', () => begun)

/** Without any selected text it would print our whole window. */
export function isPrintKeyOfEngine({ repeat }: KeyboardEvent): boolean {
  return isKeyExpected && !repeat && hasSelectedText()
}

function hasSelectedText(): boolean {
  if (!document.hasFocus() || frameAt((root) => root.activeElement)) return false
  const selection = getSelection()
  return selection?.isCollapsed === false && String(selection) !== ''
}

/** The engine hears of selected text only when it changes during a press or a key. Scripts select some at any time. */
function tellOfSelection(event: KeyboardEvent): void {
  event.stopImmediatePropagation()
  const range = hasSelectedText() && getSelection()?.getRangeAt(0)
  if (!range) return
  const { endContainer, endOffset } = range
  range.collapse(true)
  range.setEnd(endContainer, endOffset)
}

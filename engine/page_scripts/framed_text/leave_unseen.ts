import { Reach } from './reach.ts'

const controls =
  'button, nav, [role="button"], [role="menu"], [role="menubar"], [role="toolbar"], [class~="toolbar"]'

/** Takes out of a fresh copy of the page what a person doesn't come to there, or doesn't read but press. */
export function leaveUnseen(page: Document, copy: Document): void {
  // Each copy keeps its place among the others.
  const reach = new Reach()
  const [shown, copied] = [page, copy].map(({ body }) => body && textsIn(body))
  while (shown?.nextNode() && copied?.nextNode()) {
    const text = shown.currentNode as Text
    if (text.data.trim() && (text.parentElement?.closest(controls) || !reach.hasText(text)))
      (copied.currentNode as Text).data = ''
  }
  const pictures = copy.querySelectorAll('img')
  for (const [index, picture] of page.querySelectorAll('img').entries())
    if (!reach.has(picture))
      for (const name of picture.getAttributeNames()) pictures[index]?.removeAttribute(name)
}

const textsIn = (body: Element) => document.createTreeWalker(body, NodeFilter.SHOW_TEXT)

import { Reach } from './reach.ts'

/** Takes out of a fresh copy of the page what a person doesn't come to there. */
export function leaveUnseen(page: Document, copy: Document): void {
  const reach = new Reach()
  const [shown, copied] = [page, copy].map((root) => root.createTreeWalker(root, NodeFilter.SHOW_TEXT))
  while (shown?.nextNode() && copied?.nextNode()) {
    const text = shown.currentNode as Text
    // Each copy keeps its place among the others.
    if (text.data.trim() && !reach.hasText(text)) (copied.currentNode as Text).data = ''
  }
}

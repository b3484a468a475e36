import type { PDFPageView } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { pair } from '../../../l10n/l10n.ts'

/** As the library describes what somebody has put on a page, or answered to that. */
interface CommentNote {
  readonly id: string
  readonly subtype: string
  readonly rect: readonly number[]
  readonly hasAppearance: boolean
  readonly inReplyTo?: string | null
  readonly replyType?: string
  readonly titleObj?: { readonly str: string }
  readonly contentsObj?: { readonly str: string }
}

/** Their text stands on the page itself, or is that of something else there. */
const withoutComment = new Set(['FreeText', 'Link', 'Popup', 'Widget'])

/** To be called when the notes of a page are known. What was written about it is read by pointing or tapping at its sign. */
export async function showComments({ div, pdfPage, viewport }: PDFPageView): Promise<void> {
  const notes: readonly CommentNote[] = (await pdfPage?.getAnnotations()) ?? []
  div.querySelector('.comments')?.remove()
  const comments = notes.filter(
    ({ subtype, replyType, contentsObj }) =>
      contentsObj?.str && !withoutComment.has(subtype) && replyType !== 'Group',
  )
  if (comments.length === 0) return
  const layer = Object.assign(document.createElement('div'), { className: 'comments' })
  for (const comment of comments) {
    const isAnswer = comments.some(({ id }) => id === comment.inReplyTo)
    if (isAnswer) continue
    const [left = 0, bottom = 0, right = 0, top = 0] = comment.rect
    const [x1 = 0, y1 = 0] = viewport.convertToViewportPoint(left, top)
    const [x2 = 0, y2 = 0] = viewport.convertToViewportPoint(right, bottom)
    const share = (length: number, whole: number) => `${(100 * length) / whole}%`
    const place = Object.assign(document.createElement('div'), { className: 'comment' })
    place.style.top = share(Math.min(y1, y2), viewport.height)
    if (comment.subtype === 'Text') {
      place.classList.add(comment.hasAppearance ? 'drawn' : 'note')
      place.style.left = share(Math.min(x1, x2), viewport.width)
      place.style.width = share(Math.abs(x2 - x1), viewport.width)
      place.style.height = share(Math.abs(y2 - y1), viewport.height)
    } else place.style.left = share(Math.max(x1, x2), viewport.width)
    place.classList.toggle('left', x1 + x2 > viewport.width)
    const sign = Object.assign(document.createElement('button'), { type: 'button', tabIndex: -1 })
    sign.ariaLabel = pair('批注', 'Comment')
    const text = textOf(comment, comments)
    // It stays while it is pressed: below a finger it comes before the press has ended.
    text.tabIndex = -1
    place.append(sign, text)
    layer.append(place)
  }
  div.append(layer)
}

/** With all answers, each below what it answers. */
function textOf(comment: CommentNote, comments: readonly CommentNote[]): HTMLElement {
  const text = document.createElement('div')
  const author = Object.assign(document.createElement('b'), { textContent: comment.titleObj?.str ?? '' })
  const words = Object.assign(document.createElement('p'), { textContent: comment.contentsObj?.str ?? '' })
  const answers = comments.filter(({ id, inReplyTo }) => inReplyTo === comment.id && id !== comment.id)
  text.append(author, words, ...answers.map((answer) => textOf(answer, comments)))
  return text
}

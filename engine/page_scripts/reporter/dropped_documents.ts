import { report, world } from '../world.ts'
import { isTextField } from './form_fields.ts'

/** The page had no use for a document that was held over this element. */
let leftBy: EventTarget | undefined
let dropped: readonly File[] = []
world.answer('droppedDocuments', () => dropped)

const isPdf = ({ type }: { readonly type: string }) => type === 'application/pdf'

/** The browser shows it then. The engine would do that only in a window of its own. */
export function offerToBrowser(event: DragEvent): void {
  const [target] = event.composedPath()
  if (![...(event.dataTransfer?.items ?? [])].some(isPdf)) return
  if (target instanceof Element && (isTextField(target) || (target as HTMLElement).isContentEditable)) return
  if (target === leftBy) event.preventDefault()
  // Only then have all listeners of the page had their say. The engine asks again and again.
  else
    setTimeout(() => {
      leftBy = event.defaultPrevented ? undefined : target
    })
}

export function takeDropped(event: DragEvent): void {
  const files = [...(event.dataTransfer?.files ?? [])].filter(isPdf)
  if (event.composedPath()[0] !== leftBy || files.length === 0) return
  event.preventDefault()
  event.stopImmediatePropagation()
  dropped = files
  report('droppedDocuments', null)
}

import type { DragEvent } from 'react'

/** For an element on which a person can drop a link, a picture or a text to open it, or to search for it. */
export function takesDroppedAddress(open: (text: string) => unknown) {
  const offer = (event: DragEvent) => {
    if (!isAddress(event.dataTransfer)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = event.dataTransfer.effectAllowed === 'link' ? 'link' : 'copy'
  }
  return {
    // Whoever lets go right after the next tab was reached has made no other move there.
    onDragEnter: offer,
    onDragOver: offer,
    onDrop(event: DragEvent) {
      if (!isAddress(event.dataTransfer)) return
      event.preventDefault()
      const text = (event.dataTransfer.getData('URL') || event.dataTransfer.getData('text/plain')).trim()
      if (text !== '') open(text)
    },
  }
}

/** The engine alone knows where a file lies: it opens one by itself, if nobody takes it. */
function isAddress({ types }: DataTransfer): boolean {
  return types.includes('text/uri-list') || types.includes('text/plain')
}

import type { ComponentProps, DragEvent } from 'react'
import { moveNode } from './bookmarks.ts'
import { sayBookmarkFailure } from './node_actions.tsx'

type DragHandlers = Pick<
  ComponentProps<'div'>,
  'draggable' | 'onDragStart' | 'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop'
>

const kind = 'application/x-bookmark'

/** For a row that a mouse takes to a folder, or as a link to anywhere else. */
export function draggedBookmark(id: string, url: string): DragHandlers {
  return {
    draggable: true,
    onDragStart({ dataTransfer }) {
      dataTransfer.setData(kind, id)
      dataTransfer.setData('text/uri-list', url)
      dataTransfer.setData('text/plain', url)
    },
  }
}

/** For a folder, or without an id for the top. */
export function takesBookmarks(folderId: string | undefined): DragHandlers {
  const mark = ({ currentTarget }: DragEvent, isAimedAt: boolean) =>
    currentTarget.toggleAttribute('data-aimed-at', isAimedAt)
  const offer = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes(kind)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    mark(event, true)
  }
  return {
    onDragEnter: offer,
    onDragOver: offer,
    onDragLeave: (event) => mark(event, false),
    onDrop(event) {
      mark(event, false)
      const id = event.dataTransfer.getData(kind)
      if (id === '') return
      event.preventDefault()
      void sayBookmarkFailure(moveNode(id, folderId))
    },
  }
}

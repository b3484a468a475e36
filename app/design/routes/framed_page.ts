import type { ReactNode } from 'react'
import {
  type GlassModalContent,
  glassModalStack,
  isGlassModalOpen,
  type OverlayRequest,
} from '../overlays/overlay_stack.ts'
import { pageBarrierColour, presentPage } from './pages.ts'

interface FramedPageOptions extends Pick<OverlayRequest<never>, 'onPressBeside'> {
  readonly id: string
  /** Whether there is room for a frame now. */
  readonly hasRoom: () => boolean
}

/**
 * Opens a page in a frame over the screen below, or like any other page where there is no room for that. Whichever way
 * it was opened, it looks as the window's size wants it from then on.
 */
export async function pushFramedPage<Result = void>(
  render: (modal: GlassModalContent<Result>, isFramed: boolean) => ReactNode,
  { id, hasRoom, onPressBeside }: FramedPageOptions,
): Promise<Result | undefined> {
  let isFramed = hasRoom()
  const request = (): OverlayRequest<Result> => ({
    id,
    render: (modal) => render(modal, isFramed),
    presentation: isFramed ? 'framedPage' : 'page',
    barrierColour: isFramed ? 'rgb(0 0 0 / 30%)' : pageBarrierColour,
    onPressBeside,
  })
  const follow = () =>
    // The window's layout follows its size only after this event, in the same frame.
    requestAnimationFrame(() => {
      if (isFramed === hasRoom() || !isGlassModalOpen(id)) return
      isFramed = !isFramed
      void glassModalStack.present(request())
    })
  addEventListener('resize', follow)
  try {
    return await (isFramed
      ? glassModalStack.present(request()).then(({ value }) => value)
      : presentPage(glassModalStack, request()))
  } finally {
    removeEventListener('resize', follow)
  }
}

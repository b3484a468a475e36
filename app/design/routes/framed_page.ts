import type { ReactNode } from 'react'
import {
  type GlassModalContent,
  glassModalStack,
  isGlassModalOpen,
  type OverlayRequest,
} from '../overlays/overlay_stack.ts'
import { pageBarrierColour, presentPage, pushPage } from './pages.ts'

interface FramedPageOptions
  extends Pick<OverlayRequest<never>, 'onPressBeside' | 'barrierColour' | 'holdsKeys'> {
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
  { id, hasRoom, onPressBeside, holdsKeys = false, barrierColour = 'rgb(0 0 0 / 30%)' }: FramedPageOptions,
): Promise<Result | undefined> {
  let isFramed = hasRoom()
  const request = (): OverlayRequest<Result> => ({
    id,
    render: (modal) => render(modal, isFramed),
    presentation: isFramed ? 'framedPage' : 'page',
    barrierColour: isFramed ? barrierColour : pageBarrierColour,
    onPressBeside,
    holdsKeys: isFramed && holdsKeys,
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

/**
 * Opens a page that a panel leads to: in a frame like the panel's, so that it doesn't take the whole window. What was
 * typed there isn't lost by a press beside it, nor by a key.
 */
export function pushPageOfPanel<Result = void>(
  render: () => ReactNode,
  options?: Parameters<typeof pushPage>[1],
): Promise<Result | undefined> {
  const below = glassModalStack.top?.id
  const hasRoom = () => {
    const panel = glassModalStack.entries.find(({ id }) => id === below)
    return panel?.presentation === 'framedPage' || panel?.presentation === 'panel'
  }
  if (!hasRoom()) return pushPage<Result>(render, options)
  return pushFramedPage<Result>(render, {
    id: crypto.randomUUID(),
    hasRoom,
    onPressBeside: () => {},
    holdsKeys: true,
    // The panel has dimmed the window already.
    barrierColour: 'rgb(0 0 0 / 15%)',
  })
}

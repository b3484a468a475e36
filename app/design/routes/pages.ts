import { createContext, useContext } from 'react'
import {
  type GlassModalStack,
  glassModalStack,
  isPage,
  type OverlayRequest,
} from '../overlays/overlay_stack.ts'
import { pageHistory } from './page_history.ts'

export const pageBarrierColour = 'rgb(0 0 0 / 9.4%)'

interface PageOptions {
  /** Rises from below, for a page that asks for something, in place of coming from the side. */
  readonly isDialog?: boolean
}

/**
 * Opens a page that covers the screen below, and resolves as soon as it is left, with what it was left with:
 *
 *     const provider = await pushPage<Provider>((page) => <ProviderPicker onPick={page.close} />)
 *
 * A component takes `usePushPage()` instead: inside a panel with pages of its own, the new one opens there.
 */
export function pushPage<Result = void>(
  render: OverlayRequest<Result>['render'],
  options?: PageOptions,
): Promise<Result | undefined> {
  return pushPageOn(glassModalStack, render, options)
}

export const NavigatorScope = createContext(glassModalStack)

export function usePushPage(): typeof pushPage {
  const stack = useContext(NavigatorScope)
  return (render, options) => pushPageOn(stack, render, options)
}

function pushPageOn<Result>(
  stack: GlassModalStack,
  render: OverlayRequest<Result>['render'],
  { isDialog = false }: PageOptions = {},
): Promise<Result | undefined> {
  return presentPage(stack, {
    render,
    presentation: isDialog ? 'dialogPage' : 'page',
    barrierColour: isDialog ? 'transparent' : pageBarrierColour,
  })
}

/** Whatever way a page comes, the log tells of it. */
export async function presentPage<Result>(
  stack: GlassModalStack,
  request: OverlayRequest<Result>,
): Promise<Result | undefined> {
  const { id = {} } = request
  const left = stack.present({ ...request, id })
  if (stack !== glassModalStack) return (await left).value

  pageHistory.record('push', { isRoot: false })
  const { value } = await left
  const pages = stack.entries.filter(({ presentation }) => isPage(presentation))
  const above = pages.slice(pages.findIndex((page) => page.id === id) + 1)
  // A page taken away from under another one leads nowhere.
  if (above.every(({ closing }) => closing)) {
    pageHistory.record('pop_to', { isRoot: pages.every(({ closing }) => closing) })
  }
  return value
}

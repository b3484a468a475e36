import { type Atom, atom } from 'jotai'
import { CircleAlert } from 'lucide-react'
import { store } from '../../platform/store.ts'
import { type GlassModalEntry, glassModalStack, isPage } from './overlay_stack.ts'
import type { ToastMessageProps } from './ToastMessage.tsx'

type ToastOptions = Omit<ToastMessageProps, 'icon' | 'message' | 'isCovered' | 'isHeldBack' | 'onDismissed'>

export interface BrowserToast extends Omit<ToastMessageProps, 'isCovered' | 'isHeldBack' | 'onDismissed'> {
  readonly id: number
  /** What was open when it came. */
  readonly openedBefore: readonly unknown[]
}

const toasts = atom<readonly BrowserToast[]>([])
/** The newest is the last one. */
export const browserToastProvider = atom((get) => get(toasts))
let lastId = 0

const holds = atom<readonly { readonly lastId: number; readonly isInFront: Atom<boolean> }[]>([])
/** Until a page has its answer, toasts wait that were there before, or would lie over the question for long. */
export const heldBackToastsProvider = atom((get) => {
  const inFront = get(holds).filter(({ isInFront }) => get(isInFront))
  return get(toasts).filter(
    ({ id, action, isBelowPage }) => !isBelowPage && inFront.some(({ lastId }) => action || id <= lastId),
  )
})

/** Whatever else floats above the page in front gives way then, too. */
export const areToastsHeldBackProvider = atom((get) => get(holds).some(({ isInFront }) => get(isInFront)))

/**
 * For what lies over a page alone: no layer of the window lies above the page and below that. Until the returned
 * function is called.
 */
export function holdToastsBack(isInFront: Atom<boolean>): () => void {
  const hold = { lastId, isInFront }
  store.set(holds, [...store.get(holds), hold])
  return () =>
    store.set(
      holds,
      store.get(holds).filter((each) => each !== hold),
    )
}

/**
 * Nobody who presses a row of a menu wants the toast that lies there: menus lie above all toasts, and so does a sheet
 * or a dialog above those that were there before it.
 */
export function isToastCovered({ openedBefore }: BrowserToast, entries: readonly GlassModalEntry[]): boolean {
  return entries.some(
    ({ id, presentation, isMenu, closing }) =>
      !closing &&
      !isPage(presentation) &&
      presentation !== 'framedPage' &&
      (isMenu || !openedBefore.includes(id)),
  )
}

/** A short message above what is open. It goes by itself; the returned function takes it away before. */
export function showBrowserToast(
  icon: BrowserToast['icon'],
  message: string,
  options: ToastOptions = {},
): () => void {
  const id = ++lastId
  const openedBefore = glassModalStack.entries.map((entry) => entry.id)
  store.set(toasts, [...store.get(toasts), { ...options, id, icon, message, openedBefore }])
  return () => removeBrowserToast(id)
}

/** What the person wanted has not come about. */
export function showFailureToast(message: string, options: ToastOptions = {}): () => void {
  return showBrowserToast(CircleAlert, message, { iconColour: 'var(--danger)', ...options })
}

export function removeBrowserToast(id: number): void {
  store.set(
    toasts,
    store.get(toasts).filter((toast) => toast.id !== id),
  )
}

import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import type { ToastMessageProps } from './ToastMessage.tsx'

type ToastOptions = Omit<ToastMessageProps, 'icon' | 'message' | 'onDismissed'>

export interface BrowserToast extends Omit<ToastMessageProps, 'onDismissed'> {
  readonly id: number
}

const toasts = atom<readonly BrowserToast[]>([])
/** The newest is the last one. */
export const browserToastProvider = atom((get) => get(toasts))
let lastId = 0

/** A short message above everything else. It goes by itself; the returned function takes it away before. */
export function showBrowserToast(
  icon: BrowserToast['icon'],
  message: string,
  options: ToastOptions = {},
): () => void {
  const id = ++lastId
  store.set(toasts, [...store.get(toasts), { ...options, id, icon, message }])
  return () => removeBrowserToast(id)
}

export function removeBrowserToast(id: number): void {
  store.set(
    toasts,
    store.get(toasts).filter((toast) => toast.id !== id),
  )
}

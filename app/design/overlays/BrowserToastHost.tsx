import { useAtomValue } from 'jotai'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import styles from './BrowserToastHost.module.css'
import { glassModalStackProvider, isHiddenBelow } from './overlay_stack.ts'
import { hasPrivateLookProvider } from './private_look.ts'
import { ToastMessage } from './ToastMessage.tsx'
import { browserToastProvider, heldBackToastsProvider, isToastCovered, removeBrowserToast } from './toasts.ts'

/** Stands once around the overlays of the window, so that toasts are seen above them, or below those that cover them. */
export function BrowserToastHost({ children }: { children: ReactNode }) {
  const toasts = useAtomValue(browserToastProvider)
  const overlays = useAtomValue(glassModalStackProvider)
  const heldBack = useAtomValue(heldBackToastsProvider)
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => makeRoom(list.current?.children ?? []))
  const isPageOpen = isHiddenBelow(overlays)
  const isPrivate = useAtomValue(hasPrivateLookProvider) && !isPageOpen
  return (
    <>
      {children}
      <div
        ref={list}
        role="status"
        className={styles.toasts}
        {...(isPrivate && { 'data-private': true, 'data-scheme': 'dark' })}
      >
        {toasts.map((toast) => {
          const { id, openedBefore, ...message } = toast
          return (
            <ToastMessage
              key={id}
              {...message}
              isCovered={isToastCovered(toast, overlays)}
              isHeldBack={heldBack.includes(toast)}
              onDismissed={() => removeBrowserToast(id)}
            />
          )
        })}
      </div>
    </>
  )
}

const gap = 8

/** Each stands above those that have come after it. One below the page has a place of its own. */
function makeRoom(toasts: Iterable<Element>): void {
  let lift = 0
  for (const toast of [...toasts].reverse()) {
    const card = toast.firstElementChild
    if (!(card instanceof HTMLElement) || toast.hasAttribute('data-below-page')) continue
    card.style.setProperty('--toast-lift', `${-lift}px`)
    lift += card.offsetHeight + gap
  }
}

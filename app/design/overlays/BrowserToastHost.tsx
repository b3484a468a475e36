import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import styles from './BrowserToastHost.module.css'
import { ToastMessage } from './ToastMessage.tsx'
import { browserToastProvider, removeBrowserToast } from './toasts.ts'

/** Stands once around the overlays of the window, so that toasts are seen above them. */
export function BrowserToastHost({ children }: { children: ReactNode }) {
  const toasts = useAtomValue(browserToastProvider)
  return (
    <>
      {children}
      <div role="status" className={styles.toasts}>
        {toasts.map(({ id, ...toast }) => (
          <ToastMessage key={id} {...toast} onDismissed={() => removeBrowserToast(id)} />
        ))}
      </div>
    </>
  )
}

import { atom } from 'jotai'
import { store } from './store.ts'

/** How the person has the window: in front, behind others, or out of sight. */
export type AppLifecycleState = 'resumed' | 'inactive' | 'paused' | 'detached'

const lifecycleState = atom<AppLifecycleState>('resumed')
export const appLifecycleProvider = atom((get) => get(lifecycleState))
export const appResumedProvider = atom((get) => get(lifecycleState) === 'resumed')

/** Starts following the window. Listeners of `appLifecycleProvider` hear every change. */
export function followAppLifecycle(): void {
  const update = () => {
    if (document.visibilityState === 'hidden') store.set(lifecycleState, 'paused')
    else store.set(lifecycleState, document.hasFocus() ? 'resumed' : 'inactive')
  }
  update()
  document.addEventListener('visibilitychange', update)
  addEventListener('focus', update)
  // A page in a tab takes the focus too; the window itself stays in front then.
  addEventListener('blur', () => setTimeout(update))
  addEventListener('pagehide', () => store.set(lifecycleState, 'detached'))
}

import {
  currentWindow,
  type WorkspaceWindow,
  workspaceGraphProvider,
} from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { windowNumbers } from '../tabs/numbers.ts'
import { tellExtensions } from '../tell_extensions.ts'
import { mayKnowWindow, windowFor } from './windows.ts'

/** What extensions call it when none of the windows that they know is in front. */
const noWindow = -1

/** Tells extensions which windows come, go and are in front, from now on. */
export function followWindows(): () => void {
  let before = new Map<string, WorkspaceWindow>()
  let frontBefore: WorkspaceWindow | undefined
  const take = (isQuiet: boolean) => {
    const graph = store.get(workspaceGraphProvider)
    const known = before
    const front = currentWindow(graph)
    const wasInFront = frontBefore
    before = new Map(graph.windows.map((window) => [window.id, window]))
    frontBefore = front
    if (isQuiet) return
    for (const [id, window] of before)
      if (!known.has(id))
        tellExtensions('windows.onCreated', (listener) =>
          mayKnowWindow(listener, window) ? [windowFor(listener, window)] : undefined,
        )
    for (const [id, window] of known)
      if (!before.has(id))
        tellExtensions('windows.onRemoved', (listener) =>
          mayKnowWindow(listener, window) ? [windowNumbers.of(id)] : undefined,
        )
    if (front?.id === wasInFront?.id) return
    tellExtensions('windows.onFocusChanged', (listener) => {
      const numberOf = (window: WorkspaceWindow | undefined) =>
        window && mayKnowWindow(listener, window) ? windowNumbers.of(window.id) : noWindow
      return numberOf(front) === numberOf(wasInFront) ? undefined : [numberOf(front)]
    })
  }
  take(true)
  return store.sub(workspaceGraphProvider, () => take(false))
}

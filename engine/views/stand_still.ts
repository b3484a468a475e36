import type { LiveView } from './live_view.ts'
import { noteLooseMedia, playLooseMedia } from './loose_media.ts'

/** Freezes a page, or lets it run on. */
export async function setExecutionActive(
  view: LiveView,
  { active, isHeard }: { readonly active: boolean; readonly isHeard: boolean },
): Promise<void> {
  view.isFrozen = !active
  if (isHeard) await noteLooseMedia(view)
  // By now the page may be wanted again.
  const isWanted = !view.isFrozen
  await view.session.send('Page.setWebLifecycleState', { state: isWanted ? 'active' : 'frozen' })
  if (isWanted) await playLooseMedia(view)
}

/** What is heard of a page stands still, or plays on from there; the page runs meanwhile. */
export async function haltSound(view: LiveView, { isHalted }: { readonly isHalted: boolean }): Promise<void> {
  view.isSoundHalted = isHalted
  // Then it plays on when it runs again.
  if (view.isFrozen) return
  view.tellFrames(isHalted ? 'haltSound' : 'playSoundOn')
  if (isHalted) await noteLooseMedia(view, { isHalted })
  // By now somebody may listen again.
  if (!view.isSoundHalted && !view.isFrozen) await playLooseMedia(view)
}

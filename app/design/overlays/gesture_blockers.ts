import { atom } from 'jotai'
import { store } from '../../platform/store.ts'

/** From the strongest to the weakest: what lies over the workspace, a page that comes or goes, its own content. */
const layers = ['overlay', 'pageRoute', 'content'] as const
export type WorkspaceGestureLayer = (typeof layers)[number]

/** Who makes gestures of the workspace unsafe at the moment, and on which layer. */
export class GestureBlockerRegistry {
  readonly #ownersProvider = atom<ReadonlyMap<object, WorkspaceGestureLayer>>(new Map())
  /** The strongest layer with a blocker; none while gestures are free. Its listeners hear only real changes. */
  readonly blockedLayerProvider = atom((get) => {
    const blocked = new Set(get(this.#ownersProvider).values())
    return layers.find((layer) => blocked.has(layer))
  })

  setBlocking(owner: object, isBlocking: boolean, layer: WorkspaceGestureLayer = 'overlay'): void {
    const owners = store.get(this.#ownersProvider)
    if (owners.get(owner) === (isBlocking ? layer : undefined)) return
    const changed = new Map(owners)
    if (isBlocking) changed.set(owner, layer)
    else changed.delete(owner)
    store.set(this.#ownersProvider, changed)
  }

  /** Blocks until the movement has ended, by itself or because something else took over. */
  blockDuring(movement: Promise<unknown>, layer?: WorkspaceGestureLayer): void {
    // An owner for each movement: the end of one that was caught must not free the one that follows it.
    const owner = {}
    this.setBlocking(owner, true, layer)
    const free = () => this.setBlocking(owner, false)
    movement.then(free, free)
  }
}

export const gestureBlockers = new GestureBlockerRegistry()

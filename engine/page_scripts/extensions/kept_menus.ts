import { keptMenuEvent } from '../../../protocol/page_world.ts'

/**
 * Extensions that free the right click keep its event from the page, and so from our menu. This tells of it while the
 * menu can still be ours.
 */
export function tellOfKeptMenus(): void {
  const { prototype } = Event
  for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    const stop = prototype[name]
    prototype[name] = function (this: Event) {
      stop.call(this)
      const isOnItsWay = this.eventPhase === Event.CAPTURING_PHASE
      if (this.type === 'contextmenu' && this.isTrusted && isOnItsWay) dispatchEvent(new Event(keptMenuEvent))
    }
  }
}

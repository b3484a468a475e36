import { apply, bare, textOf } from './built_ins.ts'
import type { ScriptLink } from './link.ts'

type Options = { active?: unknown; loadInBackground?: unknown }

/** The tabs that a script has opened, for as long as they are there. */
export function openTabs(link: ScriptLink) {
  const tabs: Record<string, { closed: boolean; onclose?: unknown } | undefined> = bare({})
  let lastTab = 0
  return {
    open(url: unknown, options?: unknown) {
      const key = ++lastTab
      const given: Options = bare({
        ...(typeof options === 'object' ? options : { loadInBackground: options === true }),
      })
      const active = given.active === undefined ? given.loadInBackground !== true : given.active === true
      const tab = {
        closed: false,
        onclose: undefined as unknown,
        close: () => link.ask('TabClose', key),
      }
      tabs[textOf(key)] = tab
      link.ask('TabOpen', bare({ key, data: bare({ url: textOf(url), active }) }), (error) => {
        if (error !== null) delete tabs[textOf(key)]
      })
      return tab
    },
    noteClosed(key: unknown): void {
      const tab = tabs[textOf(key)]
      delete tabs[textOf(key)]
      if (!tab) return
      tab.closed = true
      if (typeof tab.onclose === 'function') apply(tab.onclose as () => void, tab, [])
    },
  }
}

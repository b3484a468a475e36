import { bare, textOf } from './built_ins.ts'
import type { ScriptLink } from './link.ts'

type Run = (...details: unknown[]) => void

/** What a script offers in the browser's menu. */
export function openMenuCommands(link: ScriptLink) {
  const commands: Record<string, Run | undefined> = bare({})
  return {
    register(caption: unknown, run: unknown, options?: unknown): string {
      const given = bare({ ...(typeof options === 'object' ? options : undefined) }) as Record<
        string,
        unknown
      >
      const key = textOf(given.id ?? caption)
      commands[key] = run as Run
      const val = bare({
        text: textOf(caption),
        title: given.title === undefined ? null : textOf(given.title),
        autoClose: given.autoClose !== false,
      })
      link.ask('RegisterMenu', bare({ key, val }))
      return key
    },
    unregister(key: unknown): void {
      delete commands[textOf(key)]
      link.ask('UnregisterMenu', bare({ key: textOf(key) }))
    },
    run: (key: unknown): void => commands[textOf(key)]?.(bare({ type: 'click' })),
  }
}

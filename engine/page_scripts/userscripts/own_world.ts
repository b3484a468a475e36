import type { UserScriptBeginning, UserScriptEvent } from '../../../protocol/user_script_world.ts'
import { createApi } from './api.ts'
import { askBrowser, onEvent } from './half.ts'
import type { ScriptLink } from './link.ts'
import { runScript } from './run.ts'

/** From the text that stands around this one: see `userscripts/script_text.ts` of the engine. */
declare const vexlanScript: { start: (beginning: UserScriptBeginning) => unknown }

vexlanScript.start = (beginning) => {
  const heard: ((event: UserScriptEvent, data: unknown) => void)[] = []
  const link: ScriptLink = {
    beginning,
    ask: (command, data, answered) => {
      askBrowser(command, data).then(
        (value) => answered?.(null, value),
        (error: Error) => answered?.(error.message, null),
      )
    },
    hear: (listener) => void heard.push(listener),
    objectAt: rememberObjects(),
  }
  onEvent((event, data) => {
    // What a script does wrong there is an error of the script, and no answer.
    for (const listener of heard) queueMicrotask(() => listener(event, data))
  })
  if (beginning.grant.includes('window.close')) window.close = () => link.ask('TabClose', null)
  if (beginning.grant.includes('window.focus')) window.focus = () => link.ask('TabFocus', null)
  const api = createApi(link)
  // No page reaches this one, and many scripts look for their functions there.
  Object.assign(window, api, { unsafeWindow: window })
  const take = (changes: unknown) => {
    for (const listener of heard) listener('UpdatedValues', changes)
  }
  return { api, take, run: (script: () => unknown) => runScript(link, script) }
}

/** In this world only. */
function rememberObjects(): (url: string) => Blob | undefined {
  const objects = new Map<string, Blob>()
  const { createObjectURL, revokeObjectURL } = URL
  URL.createObjectURL = (object) => {
    const url = createObjectURL.call(URL, object)
    if (object instanceof Blob) objects.set(url, object)
    return url
  }
  URL.revokeObjectURL = (url) => {
    objects.delete(url)
    revokeObjectURL.call(URL, url)
  }
  return (url) => objects.get(url)
}

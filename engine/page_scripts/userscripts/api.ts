import type { UserScriptCommand, UserScriptFunction } from '../../../protocol/user_script_world.ts'
import { apply, assign, bare, log, newPromise, textOf } from './built_ins.ts'
import { addElement } from './elements.ts'
import type { ScriptLink } from './link.ts'
import { openMenuCommands } from './menu_commands.ts'
import { type HttpEvent, openRequests } from './requests.ts'
import { openResources } from './resources.ts'
import { addStyle, switchStyles } from './styles.ts'
import { openTabs } from './tabs.ts'
import { openValues } from './values.ts'

type Answered = (error: string | null, value: unknown) => void
type Callback = (...details: unknown[]) => void
type Api = Readonly<Record<string, unknown>>

/** What a script finds under the names that it declares: `GM_getValue` and the like, and their newer forms in `GM`. */
export function createApi(given: ScriptLink): Api {
  const link: ScriptLink = {
    ...given,
    ask: (command, data, answered) => given.ask(command, data, answered ?? tellFailure),
  }
  // What nobody in the script hears of is told where its other errors are.
  const tellFailure: Answered = (error) => {
    if (error !== null) given.ask('Ran', bare({ runAt: given.beginning.runAt, error }))
  }
  const { info, grant } = link.beginning
  const values = openValues(link)
  const requests = openRequests(link)
  const menu = openMenuCommands(link)
  const tabs = openTabs(link)
  const resources = openResources(link)

  link.hear((event, data) => {
    if (event === 'UpdatedValues') values.take(data as Readonly<Record<string, string | null>>)
    else if (event === 'HttpRequested') requests.take(data as HttpEvent)
    else if (event === 'StylesSwitched') switchStyles(data === true)
    else if (event === 'MenuInvoked') menu.run(data)
    else tabs.noteClosed(data)
  })

  const ask = (command: UserScriptCommand, data: unknown) =>
    newPromise<unknown>((resolve, reject) =>
      link.ask(command, data, (error, value) => (error === null ? resolve(value) : reject(new Error(error)))),
    )
  const answerTo = (callback: unknown): Answered | undefined =>
    typeof callback === 'function'
      ? (error) => apply(callback as Callback, undefined, [error ?? undefined])
      : undefined
  const settled = (begin: (answered: Answered) => void) =>
    newPromise<unknown>((resolve, reject) =>
      begin((error) => (error === null ? resolve(undefined) : reject(new Error(error)))),
    )

  const setClipboard = (text: unknown, kind: unknown, answered?: Answered) => {
    const { type, mimetype } = bare({ ...(typeof kind === 'object' ? kind : { type: kind }) }) as Record<
      string,
      unknown
    >
    link.ask(
      'SetClipboard',
      bare({ data: textOf(text), type: textOf(mimetype ?? type ?? 'text/plain') }),
      answered,
    )
  }
  const notify = () => link.ask('Notification', null)
  const cookies = (command: UserScriptCommand) => (details: unknown, callback?: unknown) => {
    const answered: Answered = (error, value) => {
      if (typeof callback !== 'function') return
      const given = command === 'CookieList' ? [value ?? [], error ?? undefined] : [error ?? undefined]
      apply(callback as Callback, undefined, given)
    }
    link.ask(command, bare({ ...(details as object) }), answered)
  }
  const request = (details: Readonly<Record<string, unknown>>) => {
    let abort = () => {}
    const promise = newPromise<unknown>((resolve, reject) => {
      const running = requests.send(details, (type, response) => {
        if (type === 'load') resolve(response)
        else if (type === 'error' || type === 'abort' || type === 'timeout') reject(response)
      })
      abort = running.abort
    })
    return assign(promise, { abort })
  }

  const all = bare<Record<UserScriptFunction, unknown>>({
    GM_getValue: values.get,
    GM_getValues: values.getSeveral,
    GM_setValues: (given: object) => values.setSeveral(given),
    GM_deleteValues: (names: readonly unknown[]) => values.removeSeveral(names),
    GM_setValue: (name: unknown, value: unknown) => values.set(name, value),
    GM_deleteValue: (name: unknown) => values.remove(name),
    GM_listValues: values.list,
    GM_addValueChangeListener: values.listen,
    GM_removeValueChangeListener: values.stopListening,
    GM_xmlhttpRequest: (details: Readonly<Record<string, unknown>>) => requests.send(details),
    GM_download: (details: unknown, name?: unknown) => requests.download(details, name),
    GM_cookie: {
      list: cookies('CookieList'),
      set: cookies('CookieSet'),
      delete: cookies('CookieDelete'),
    },
    GM_openInTab: tabs.open,
    GM_setClipboard: (text: unknown, kind?: unknown, callback?: unknown) =>
      setClipboard(text, kind, answerTo(callback)),
    GM_registerMenuCommand: menu.register,
    GM_unregisterMenuCommand: menu.unregister,
    GM_notification: notify,
    GM_addElement: addElement,
    GM_addStyle: (css: unknown) => addStyle(textOf(css), link.beginning.keepsStyles),
    GM_getResourceText: resources.text,
    GM_getResourceURL: resources.url,
    GM_log: log,

    'GM.getValue': (name: unknown, otherwise: unknown) =>
      newPromise((resolve) => resolve(values.get(name, otherwise))),
    'GM.setValue': (name: unknown, value: unknown) =>
      settled((answered) => values.set(name, value, answered as never)),
    'GM.deleteValue': (name: unknown) => settled((answered) => values.remove(name, answered as never)),
    'GM.getValues': (wanted: object) => newPromise((resolve) => resolve(values.getSeveral(wanted))),
    'GM.setValues': (given: object) => settled((answered) => values.setSeveral(given, answered as never)),
    'GM.deleteValues': (names: readonly unknown[]) =>
      settled((answered) => values.removeSeveral(names, answered as never)),
    'GM.listValues': () => newPromise((resolve) => resolve(values.list())),
    'GM.addValueChangeListener': (name: unknown, changed: Parameters<typeof values.listen>[1]) =>
      newPromise((resolve) => resolve(values.listen(name, changed))),
    'GM.removeValueChangeListener': (id: unknown) =>
      newPromise((resolve) => resolve(values.stopListening(id))),
    'GM.xmlHttpRequest': request,
    'GM.download': (details: unknown, name?: unknown) =>
      newPromise((resolve, reject) =>
        requests.download(details, name, (type, response) => {
          if (type === 'load') resolve(undefined)
          else if (type === 'error' || type === 'abort' || type === 'timeout') reject(response)
        }),
      ),
    'GM.cookie': {
      list: (details: unknown) => ask('CookieList', bare({ ...(details as object) })),
      set: (details: unknown) => ask('CookieSet', bare({ ...(details as object) })),
      delete: (details: unknown) => ask('CookieDelete', bare({ ...(details as object) })),
    },
    'GM.openInTab': tabs.open,
    'GM.setClipboard': (text: unknown, kind?: unknown) =>
      settled((answered) => setClipboard(text, kind, answered)),
    'GM.registerMenuCommand': menu.register,
    'GM.unregisterMenuCommand': menu.unregister,
    'GM.notification': notify,
    'GM.addElement': (...given: Parameters<typeof addElement>) =>
      newPromise((resolve) => resolve(addElement(...given))),
    'GM.addStyle': (css: unknown) => addStyle(textOf(css)),
    'GM.getResourceText': (name: unknown) => newPromise((resolve) => resolve(resources.text(name))),
    'GM.getResourceUrl': (name: unknown) => newPromise((resolve) => resolve(resources.url(name))),
    'GM.log': log,
  })

  const gm: Record<string, unknown> = bare({ info })
  const granted: Record<string, unknown> = bare({ GM: gm, GM_info: info })
  for (let index = 0; index < grant.length; index++) {
    const name = grant[index] as UserScriptFunction
    const part = all[name]
    // What every script has needs no grant.
    if (part === undefined) continue
    if (name[2] === '.') gm[apply(cut, name, [3]) as string] = part
    else granted[name] = part
  }
  return granted
}

const cut = String.prototype.slice

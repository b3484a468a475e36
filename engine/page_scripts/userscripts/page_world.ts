import type {
  HandoverNames,
  UserScriptBeginning,
  UserScriptEvent,
} from '../../../protocol/user_script_world.ts'
import { createApi } from './api.ts'
import {
  addListener,
  bare,
  dataOf,
  open,
  parseJson,
  post,
  SafeChannel,
  SafeMessageEvent,
  sendEvent,
  textOf,
} from './built_ins.ts'
import type { ScriptLink } from './link.ts'
import { openOwnWindow } from './own_window.ts'
import { runScript } from './run.ts'
import { toJson } from './to_json.ts'

declare const vexlanScript: { start: (names: HandoverNames) => unknown }

type Answered = (error: string | null, value: unknown) => void
type Told = readonly [id: number, errorOrEvent: string | null, value: unknown]

vexlanScript.start = (names) => {
  let beginning: UserScriptBeginning | undefined
  const { port1: port, port2: handed } = new SafeChannel()
  addListener(window, names.beginning, (event) => {
    beginning ??= parseJson(textOf(dataOf(event))) as UserScriptBeginning
  })
  sendEvent(window, new SafeMessageEvent(names.port, bare({ ports: [handed] })))
  // The document has it already.
  if (!beginning) return undefined

  const waiting: Record<string, Answered | undefined> = bare({})
  let lastQuestion = 0
  let heard: ((event: UserScriptEvent, data: unknown) => void) | undefined
  addListener(port, 'message', (event) => {
    const told = dataOf(event) as Told
    const id = textOf(told[0])
    if (told[0] === 0) return heard?.(told[1] as UserScriptEvent, told[2])
    const answered = waiting[id]
    delete waiting[id]
    answered?.(told[1], told[2])
  })
  open(port)
  const link: ScriptLink = {
    beginning,
    ask: (command, data, answered) => {
      waiting[textOf(++lastQuestion)] = answered
      if (command === 'SetValues')
        sendEvent(window, new SafeMessageEvent(names.values, bare({ data: toJson([lastQuestion, data]) })))
      else post(port, [lastQuestion, command, data])
    },
    hear: (listener) => {
      heard = listener
    },
  }
  const api = createApi(link)
  const { grant } = beginning
  const take = (changes: unknown) => heard?.('UpdatedValues', changes)
  if (grant.length === 0) return { api, take, run: (script: () => unknown) => runScript(link, script) }
  const ofWindow = bare<Record<string, unknown>>({ ...api })
  for (let index = 0; index < grant.length; index++) {
    if (grant[index] === 'window.close') ofWindow.close = () => link.ask('TabClose', null)
    if (grant[index] === 'window.focus') ofWindow.focus = () => link.ask('TabFocus', null)
  }
  const own = openOwnWindow(ofWindow)
  return { api, take, scope: own.scope, run: (script: () => unknown) => runScript(link, script, own.window) }
}

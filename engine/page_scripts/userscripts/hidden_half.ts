import {
  type HandoverNames,
  hasFunctions,
  type UserScriptBeginning,
} from '../../../protocol/user_script_world.ts'
import { askBrowser, onEvent } from './half.ts'

declare const vexlanScript: { start: (beginning: UserScriptBeginning, names: HandoverNames) => unknown }

/** For a script that runs in the page's own world: passes on what it says, and what it is told. */
vexlanScript.start = (beginning, names) => {
  const take = (handover: Event) => {
    const [port] = (handover as MessageEvent).ports
    if (!port) return
    // Scripts of the page lie in wait by now for whatever this one brings along.
    if (hasFunctions(beginning.grant) && document.documentElement) {
      void askBrowser('Late', null)
      return
    }
    const passOn = (id: number, command: string, data: unknown) => {
      askBrowser(command, data).then(
        (value) => port.postMessage([id, null, value ?? null]),
        (error: Error) => port.postMessage([id, error.message, null]),
      )
    }
    port.onmessage = ({ data: [id, command, data] }) => passOn(id, command, data)
    onEvent((event, data) => port.postMessage([0, event, data]))
    addEventListener(names.values, (event) => {
      const [id, values] = JSON.parse((event as MessageEvent).data)
      passOn(id, 'SetValues', values)
    })
    dispatchEvent(new MessageEvent(names.beginning, { data: JSON.stringify(beginning) }))
  }
  addEventListener(names.port, take, { once: true })
  return undefined
}

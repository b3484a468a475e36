import { setTimeout } from 'node:timers/promises'
import { Channels } from '../host/channels.ts'
import { WindowLink } from '../host/window_link.ts'

/**
 * With `LATE_ANSWERS_MS=300` every answer that the window gets from host and core comes up to that much later than it
 * could: what only holds while they are quick fails.
 */
const latestMs = Number(process.env.LATE_ANSWERS_MS)
const late = () => setTimeout(Math.random() * latestMs)

const { serve } = Channels.prototype
Channels.prototype.serve = function (method, handle) {
  serve.call(this, method as never, async (argument) => {
    try {
      return await handle(argument as never)
    } finally {
      await late()
    }
  })
}

// The core answers one after the other, in between the news that it has.
const { send } = WindowLink.prototype
let lastOfCore: Promise<unknown> = Promise.resolve()
WindowLink.prototype.send = function (from, base64) {
  if (from === 'host') return send.call(this, from, base64)
  lastOfCore = Promise.all([lastOfCore, late()]).then(() => send.call(this, from, base64))
}

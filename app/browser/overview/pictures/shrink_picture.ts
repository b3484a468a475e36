import type { FinishedPicture, PictureOrder } from './picture_worker.ts'

/** It holds four megabytes, and is there again before a card is missed. */
const idleMs = 5000

const waiting = new Map<number, (picture: ImageBitmap | undefined) => void>()
let lastNumber = 0
let worker: Worker | undefined
let idle: ReturnType<typeof setTimeout> | undefined

/** None when there is no picture. Sizes are in the screen's own pixels. */
export function shrinkPicture(
  address: string,
  size: Pick<PictureOrder, 'width' | 'height' | 'from'>,
): Promise<ImageBitmap | undefined> {
  const number = ++lastNumber
  const order: PictureOrder = { number, address, ...size }
  return new Promise((resolve) => {
    waiting.set(number, resolve)
    clearTimeout(idle)
    worker ??= start()
    worker.postMessage(order)
  })
}

function start(): Worker {
  const started = new Worker(workerAddress() as unknown as string, { type: 'module' })
  started.onmessage = ({ data: { number, picture } }: MessageEvent<FinishedPicture>) => {
    waiting.get(number)?.(picture)
    waiting.delete(number)
    if (waiting.size === 0) idle = setTimeout(end, idleMs)
  }
  started.onerror = (event) => {
    reportError(new Error(`pictures of cards can't be made: ${event.message}`))
    for (const resolve of waiting.values()) resolve(undefined)
    waiting.clear()
    end()
  }
  return started
}

function end(): void {
  clearTimeout(idle)
  worker?.terminate()
  worker = undefined
}

interface TrustedTypes {
  createPolicy(
    name: string,
    rules: { createScriptURL: (address: string) => string },
  ): { createScriptURL(address: string): unknown }
}

let scriptAddress: unknown

/** The window runs only scripts that a policy names, and each policy is made once. */
function workerAddress(): unknown {
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes }
  scriptAddress ??= trustedTypes
    .createPolicy('picture-worker', { createScriptURL: (path) => path })
    .createScriptURL('/picture_worker.js')
  return scriptAddress
}

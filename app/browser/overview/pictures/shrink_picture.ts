import type { FinishedPicture, PictureOrder } from './picture_worker.ts'

const waiting = new Map<number, (picture: ImageBitmap | undefined) => void>()
let lastNumber = 0
let worker: Worker | undefined

/** None when there is no picture. Sizes are in the screen's own pixels. */
export function shrinkPicture(
  address: string,
  size: Pick<PictureOrder, 'width' | 'height' | 'from'>,
): Promise<ImageBitmap | undefined> {
  const number = ++lastNumber
  const order: PictureOrder = { number, address, ...size }
  return new Promise((resolve) => {
    waiting.set(number, resolve)
    worker ??= start()
    worker.postMessage(order)
  })
}

function start(): Worker {
  const started = new Worker(workerAddress() as unknown as string, { type: 'module' })
  started.onmessage = ({ data: { number, picture } }: MessageEvent<FinishedPicture>) => {
    waiting.get(number)?.(picture)
    waiting.delete(number)
  }
  started.onerror = (event) => {
    reportError(new Error(`pictures of cards can't be made: ${event.message}`))
    for (const resolve of waiting.values()) resolve(undefined)
    waiting.clear()
    worker = undefined
  }
  return started
}

interface TrustedTypes {
  createPolicy(
    name: string,
    rules: { createScriptURL: (address: string) => string },
  ): { createScriptURL(address: string): unknown }
}

/** The window runs only scripts that a policy names. */
function workerAddress(): unknown {
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes }
  const policy = trustedTypes.createPolicy('picture-worker', { createScriptURL: (address) => address })
  return policy.createScriptURL('/picture_worker.js')
}

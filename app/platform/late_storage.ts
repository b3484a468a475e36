import { bindings } from '../../protocol/transport.ts'

/** What is stored a moment after it was changed. */
interface LateStorage {
  isBehind(): boolean
  store(): Promise<unknown>
}

const storages: LateStorage[] = []

/** From now on the window doesn't go before everything is stored, whoever closes it. */
export function storeBeforeClosing(storage: LateStorage): void {
  storages.push(storage)
}

export function hasUnstoredChanges(): boolean {
  return storages.some((storage) => storage.isBehind())
}

// The host waits for it before it ends the window.
Object.assign(globalThis, {
  [bindings.storeAll]: async () => {
    await Promise.allSettled(storages.map((storage) => storage.store()))
  },
})

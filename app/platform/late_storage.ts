import { bindings } from '../../protocol/transport.ts'

type Store = () => Promise<unknown>

const stores: Store[] = []

/** For what is not stored at once. From now on the window doesn't go before that is done, whoever closes it. */
export function storeBeforeClosing(store: Store): void {
  stores.push(store)
}

// The host waits for it before it ends the window.
Object.assign(globalThis, {
  [bindings.storeAll]: async () => {
    await Promise.allSettled(stores.map((store) => store()))
  },
})

import type { Listener } from './event.ts'

type FetchListener = Listener | { handleEvent(event: Event): unknown } | null

/**
 * A page that a worker makes up has no script of ours, and could end our window. So pages come from the extension's
 * files, whatever the worker says; everything else it may answer.
 */
export function keepPagesFromWorker(): void {
  const { addEventListener, removeEventListener } = EventTarget.prototype
  const guarded = new WeakMap<object, Listener>()
  const guard = (listener: FetchListener) => {
    if (!listener) return listener
    const known = guarded.get(listener)
    if (known) return known
    const call = function (this: unknown, event: Event & { readonly request?: Request }) {
      if (event.request?.mode === 'navigate') return undefined
      return typeof listener === 'function' ? listener.call(this, event) : listener.handleEvent(event)
    }
    guarded.set(listener, call)
    return call
  }
  const isFetch = (type: unknown) => String(type) === 'fetch'
  EventTarget.prototype.addEventListener = function (type, listener, options) {
    addEventListener.call(
      this,
      type,
      isFetch(type) ? (guard(listener as FetchListener) as never) : listener,
      options,
    )
  }
  EventTarget.prototype.removeEventListener = function (type, listener, options) {
    const given = isFetch(type) ? (guard(listener as FetchListener) as never) : listener
    removeEventListener.call(this, type, given, options)
  }
  let own: FetchListener = null
  Object.defineProperty(globalThis, 'onfetch', {
    get: () => own,
    set(listener: FetchListener) {
      if (own) globalThis.removeEventListener('fetch', own as never)
      own = typeof listener === 'function' ? listener : null
      if (own) globalThis.addEventListener('fetch', own as never)
    },
  })
}

type Handlers = { readonly [T in keyof WindowEventMap]?: (event: WindowEventMap[T]) => void }

/** Listens, before the page does, to what a person does; events that the page makes up don't count. */
export function listenToPerson(handlers: Handlers): void {
  const handle = (event: Event) => {
    if (event.isTrusted) (handlers[event.type as keyof Handlers] as (event: Event) => void)(event)
  }
  const listen = () => {
    for (const type in handlers) addEventListener(type, handle, { capture: true, passive: true })
  }
  listen()
  // `document.open()` removes every listener, ours too, and replaces the root element.
  new MutationObserver(listen).observe(document, { childList: true })
}

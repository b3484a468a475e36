import { isAgentActing } from './agent_acts.ts'

type Handlers = { readonly [T in keyof WindowEventMap]?: (event: WindowEventMap[T]) => void }

/** Listens to what a person does, before the page does unless told otherwise. What the page makes up doesn't count. */
export function listenToPerson(
  handlers: Handlers,
  options: AddEventListenerOptions = { capture: true, passive: true },
): void {
  const handle = (event: Event) => {
    if (event.isTrusted && !isAgentActing())
      (handlers[event.type as keyof Handlers] as (event: Event) => void)(event)
  }
  const listen = () => {
    for (const type in handlers) addEventListener(type, handle, options)
  }
  listen()
  onRootReplaced(listen)
}

/** `document.open()` removes every listener, ours too, and replaces the root element. */
export function onRootReplaced(react: () => void): void {
  new MutationObserver(react).observe(document, { childList: true })
}

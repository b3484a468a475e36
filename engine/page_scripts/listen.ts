import { isAgentActing } from './agent_acts.ts'

type Handlers = { readonly [T in keyof WindowEventMap]?: (event: WindowEventMap[T]) => void }

const keyHandlers: {
  readonly handlers: Handlers
  readonly handle: (event: Event) => void
  readonly options: AddEventListenerOptions
}[] = []

let toldForPerson: Event | undefined

/** What they have done with a piece of ours in the page, which only we can tell the page of. */
export function tellForPerson(target: EventTarget, event: Event): void {
  toldForPerson = event
  target.dispatchEvent(event)
  toldForPerson = undefined
}

/** Listens to what a person does, before the page does unless told otherwise. What the page makes up doesn't count. */
export function listenToPerson(
  handlers: Handlers,
  options: AddEventListenerOptions = { capture: true, passive: true },
): void {
  const handle = (event: Event) => {
    if ((event.isTrusted || event === toldForPerson) && !isAgentActing())
      (handlers[event.type as keyof Handlers] as (event: Event) => void)(event)
  }
  const listen = () => {
    for (const type in handlers) addEventListener(type, handle, options)
  }
  listen()
  onRootReplaced(listen)
  if (handlers.keydown || handlers.keyup) keyHandlers.push({ handlers, handle, options })
}

/** As if the window heard what this element keeps to itself. */
export function hearKeysAt(element: EventTarget): void {
  for (const { handlers, handle, options } of keyHandlers)
    for (const type of ['keydown', 'keyup'] as const)
      if (handlers[type]) element.addEventListener(type, handle, options)
}

/** `document.open()` removes every listener, ours too, and replaces the root element. */
export function onRootReplaced(react: () => void): void {
  new MutationObserver(react).observe(document, { childList: true })
}

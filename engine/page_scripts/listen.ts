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
  const isOfPerson = (event: Event) => (event.isTrusted || event === toldForPerson) && !isAgentActing()
  const handle = listen(handlers, isOfPerson, options)
  if (handlers.keydown || handlers.keyup) keyHandlers.push({ handlers, handle, options })
}

/** Listens to what an assistant does in the person's place. Of lists and dates it tells the page itself, as scripts do. */
export function listenToAgent(handlers: Handlers): void {
  listen(handlers, isAgentActing, { capture: true, passive: true })
}

function listen(
  handlers: Handlers,
  counts: (event: Event) => boolean,
  options: AddEventListenerOptions,
): (event: Event) => void {
  const handle = (event: Event) => {
    if (counts(event)) (handlers[event.type as keyof Handlers] as (event: Event) => void)(event)
  }
  const add = () => {
    for (const type in handlers) addEventListener(type, handle, options)
  }
  add()
  onRootReplaced(add)
  return handle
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

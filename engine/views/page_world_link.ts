/**
 * The two ends of the link inside a document. This function's text runs in our isolated world before every other
 * script of ours; it can't use anything from outside itself.
 */
export function openPageWorldLink(linkName: string, postName: string): void {
  type Post = (message: string) => void
  type Waiting = { readonly resolve: (value: unknown) => void; readonly reject: (error: Error) => void }
  const world = globalThis as Record<string, unknown>
  // In a page that may run no scripts, ours come after the engine's function.
  let post = Object.hasOwn(world, postName) ? (world[postName] as Post) : undefined
  const unsent: string[] = []
  const asked = new Map<number, Waiting>()
  const answers = new Map<string, (value: unknown) => unknown>()
  let lastQuestion = 0

  let postLast: Post | undefined
  type Listener = (event: { readonly isTrusted: boolean }) => void
  const page = globalThis as unknown as { addEventListener(type: string, listener: Listener): void }
  // Nobody hears the engine's function any more. Pages can send such an event themselves.
  page.addEventListener('pagehide', ({ isTrusted }) => {
    if (isTrusted) post = postLast ?? post
  })

  const say = (message: unknown) => {
    const text = JSON.stringify(message)
    if (post) post(text)
    else unsent.push(text)
  }
  // The engine sets its function here once the document stands, and again whenever a frame is added.
  Object.defineProperty(world, postName, {
    set(given: Post) {
      // While it is being set, it still drops what it is given.
      queueMicrotask(() => {
        post = given
        for (const text of unsent.splice(0)) given(text)
      })
    },
  })
  Object.defineProperty(world, 'vexlan', {
    value: Object.freeze({
      send: (name: string, value?: unknown) => say({ name, value }),
      ask: (name: string, value?: unknown) =>
        new Promise((resolve, reject) => {
          asked.set(++lastQuestion, { resolve, reject })
          say({ name, value, question: lastQuestion })
        }),
      answer: (name: string, handle: (value: unknown) => unknown) => void answers.set(name, handle),
    }),
  })
  Object.defineProperty(world, linkName, {
    value: Object.freeze({
      reply(question: number, value: unknown, error?: string) {
        const waiting = asked.get(question)
        asked.delete(question)
        if (error === undefined) waiting?.resolve(value)
        else waiting?.reject(new Error(error))
      },
      /** For what is said once the page goes. */
      leaveBy(given: Post) {
        postLast = given
      },
      /** Where the page stands still in the middle of a script, nothing comes of a promise. */
      answerNow: (name: string, value: unknown) => answers.get(name)?.(value),
      async answer(name: string, value: unknown) {
        const handle = answers.get(name)
        if (!handle) throw new Error(`no script of this page answers ${name}`)
        return handle(value)
      },
    }),
  })
}

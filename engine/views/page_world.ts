import type { CDPSession, Protocol } from 'puppeteer-core'
import type { CallAsyncJavaScriptResult, PageMessage } from '../../protocol/page_views.ts'
import { type PageFrame, pageWorldName } from '../../protocol/page_world.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { openPageWorldLink } from './page_world_link.ts'

export const linkName = 'vexlanLink'
const postName = 'vexlanPost'
/** To run in each document before our other scripts. */
export const pageWorldLink = pageWorldLinkFor(postName)

/** The same link in another world, with a name of its own for the engine's function. */
export function pageWorldLinkFor(postName: string): string {
  return `(${openPageWorldLink})('${linkName}', '${postName}')`
}

interface World {
  readonly session: CDPSession
  readonly contextId: number
}

interface Message {
  readonly name: string
  readonly value?: unknown
  /** Set when the page waits for an answer. */
  readonly question?: number
}

/** With `isAsked`, the page waits for what it gives. */
export type HandlePageMessage = (message: PageMessage, isAsked: boolean) => unknown

class PageScriptError extends Error {}

/**
 * Our isolated world in every frame of a view. The protocol's `Runtime` domain stays off: with it, pages can tell
 * that they are watched, and every line that they log would travel here. So each new document is linked by hand.
 */
export class ViewWorlds {
  readonly #view: LiveView
  readonly #worlds = new Map<string, World>()
  readonly #links = new Set<Promise<void>>()
  #waitingMessages = 0
  #lastWaiting: Promise<void> = Promise.resolve()

  onMessage: HandlePageMessage = () => undefined

  constructor(view: LiveView) {
    this.#view = view
    view.onEachSession((session) => {
      session.on('Page.frameNavigated', ({ frame }) => this.#link(session, frame.id))
      session.on('Page.frameDetached', ({ frameId }) => this.#forget(session, frameId))
      session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        if (name === postName) this.#receive(session, executionContextId, JSON.parse(payload) as Message)
      })
    })
  }

  /** The value that the script ends with, or null when it fails or its document goes. */
  async evaluate(expression: string, frameId = this.#view.targetId): Promise<unknown> {
    try {
      const { result, exceptionDetails } = await this.#run(frameId, { expression })
      return exceptionDetails ? null : (result.value ?? null)
    } catch (error) {
      if (error instanceof PageScriptError) return null
      throw error
    }
  }

  /**
   * Asks a script of ours in the frame, and fails with its error. With `userGesture`, the page may do what it may when a
   * person presses something.
   */
  async ask(
    name: string,
    value: unknown,
    frameId = this.#view.targetId,
    options: Pick<Protocol.Runtime.EvaluateRequest, 'userGesture'> = {},
  ): Promise<unknown> {
    return this.#call(`return ${linkName}.answer(name, value)`, { name, value }, frameId, options)
  }

  /** The same where the page may stand still in the middle of a script. */
  askHeld(name: string, frameId: string): Promise<unknown> {
    return this.evaluate(`${linkName}.answerNow('${name}')`, frameId)
  }

  /** The elements that a script of ours answers with, as the engine's handles. Whoever takes them lets the group go. */
  async askForElements(
    name: string,
    frameId: string,
    objectGroup: string,
  ): Promise<World & { readonly objectIds: readonly string[] }> {
    const world = await this.#worldOf(frameId)
    const { session, contextId } = world
    const expression = `${linkName}.answer(${JSON.stringify(name)})`
    const options = { expression, contextId, awaitPromise: true, objectGroup }
    const { objectId } = (await session.send('Runtime.evaluate', options)).result
    if (objectId === undefined) return { ...world, objectIds: [] }
    const { result } = await session.send('Runtime.getProperties', { objectId, ownProperties: true })
    const objectIds = result.flatMap(({ name: index, value }) =>
      /^\d+$/.test(index) && value?.objectId ? [value.objectId] : [],
    )
    return { ...world, objectIds }
  }

  /**
   * Tells a script of ours in the frame around this one; `element` is added, which shows this one there. With `isHeld`, the
   * page may stand still in the middle of a script, and the answer is no promise.
   */
  async tellAround(
    frameId: string,
    name: string,
    value: object,
    { isHeld = false }: { readonly isHeld?: boolean } = {},
  ): Promise<unknown> {
    const parentId = this.#view.frames.get(frameId)?.parentId
    if (parentId === undefined) return undefined
    const { session, contextId: executionContextId } = await this.#worldOf(parentId)
    const { backendNodeId } = await session.send('DOM.getFrameOwner', { frameId })
    const { object } = await session.send('DOM.resolveNode', { backendNodeId, executionContextId })
    const objectId = object.objectId as string
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: `function (name, value) { return ${linkName}.${isHeld ? 'answerNow' : 'answer'}(name, { ...value, element: this }) }`,
      arguments: [{ value: name }, { value }],
      awaitPromise: !isHeld,
      returnByValue: true,
    })
    await session.send('Runtime.releaseObject', { objectId })
    return result.value
  }

  /** The engine's handle of it. Whoever takes it lets it go. */
  async rootElement(
    frameId = this.#view.targetId,
  ): Promise<{ readonly session: CDPSession; readonly objectId: string } | undefined> {
    const { session, contextId } = await this.#worldOf(frameId)
    const expression = 'document.documentElement'
    const { result } = await session.send('Runtime.evaluate', { expression, contextId })
    return result.objectId === undefined ? undefined : { session, objectId: result.objectId }
  }

  /** Runs a script in the frame's document unless it already has. */
  async installOnce(name: string, source: () => string, frameId = this.#view.targetId): Promise<void> {
    const mark = `vexlanInstalled_${name}`
    if ((await this.evaluate(`globalThis.${mark}`, frameId)) !== true)
      await this.evaluate(`${source()}; globalThis.${mark} = true`, frameId)
  }

  async callAsyncJavaScript(
    functionBody: string,
    parameters: Readonly<Record<string, unknown>>,
  ): Promise<CallAsyncJavaScriptResult> {
    try {
      return { value: (await this.#call(functionBody, parameters)) ?? null }
    } catch (error) {
      if (error instanceof PageScriptError) return { value: null, error: error.message }
      throw error
    }
  }

  /** Runs the body of an asynchronous function whose parameters are the names given. */
  async #call(
    body: string,
    parameters: Readonly<Record<string, unknown>>,
    frameId = this.#view.targetId,
    options: Pick<Protocol.Runtime.EvaluateRequest, 'userGesture'> = {},
  ): Promise<unknown> {
    const values = Object.values(parameters).map((value) => JSON.stringify(value) ?? 'undefined')
    const expression = `(async (${Object.keys(parameters)}) => {${body}\n})(${values})`
    const { result, exceptionDetails } = await this.#run(frameId, {
      ...options,
      expression,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new PageScriptError(errorText(exceptionDetails))
    return result.value
  }

  async #run(
    frameId: string,
    options: Protocol.Runtime.EvaluateRequest,
  ): Promise<Protocol.Runtime.EvaluateResponse> {
    try {
      // Where it is known, the page is asked before it hears of anything that comes after this call.
      const { session, contextId } = this.#worlds.get(frameId) ?? (await this.#worldOf(frameId))
      return await session.send('Runtime.evaluate', { ...options, contextId, returnByValue: true })
    } catch (error) {
      // Nothing in what we send can fail here but that the frame has moved on.
      throw new PageScriptError('the page has gone', { cause: error })
    }
  }

  async #worldOf(frameId: string): Promise<Pick<World, 'session' | 'contextId'>> {
    const known = this.#worlds.get(frameId)
    if (known) return known
    const session = this.#view.frames.get(frameId)?.session ?? this.#view.session
    const { executionContextId } = await session.send('Page.createIsolatedWorld', {
      frameId,
      worldName: pageWorldName,
    })
    return { session, contextId: executionContextId }
  }

  #link(session: CDPSession, frameId: string): void {
    this.#worlds.delete(frameId)
    // Another process may count its worlds from the beginning, and those of the last page would speak for them.
    for (const known of this.#worlds.keys()) if (!this.#view.frames.get(known)) this.#worlds.delete(known)
    const known = session
      .send('Page.createIsolatedWorld', { frameId, worldName: pageWorldName })
      .then(({ executionContextId: contextId }) => {
        this.#worlds.set(frameId, { session, contextId })
        this.#view.scripts.runWhereMissing(session, contextId).catch(ignoreIfGone)
      })
    // It reaches every frame of the session, also one whose own turn is still to come.
    const linked = session.send('Runtime.addBinding', { name: postName, executionContextName: pageWorldName })
    // Either fails when the document has gone again already; the next one has its own event.
    const done = Promise.allSettled([known, linked]).then(() => void this.#links.delete(done))
    this.#links.add(done)
  }

  #forget(session: CDPSession, frameId: string): void {
    // A frame that moves to another process is detached here after it was linked there.
    if (this.#worlds.get(frameId)?.session === session) this.#worlds.delete(frameId)
  }

  #frameOf(session: CDPSession, contextId: number): PageFrame | undefined {
    for (const [frameId, world] of this.#worlds) {
      if (world.session === session && world.contextId === contextId)
        return this.#view.frames.get(frameId)?.document
    }
    return undefined
  }

  /** A document may speak before its link has been told of. Then all that comes waits, so that nothing overtakes. */
  #receive(session: CDPSession, contextId: number, message: Message): void {
    const isKnown = this.#frameOf(session, contextId) !== undefined
    if (isKnown && this.#waitingMessages === 0) return void this.#deliver(session, contextId, message)
    this.#waitingMessages++
    this.#lastWaiting = this.#lastWaiting.then(async () => {
      await Promise.all(this.#links)
      this.#waitingMessages--
      void this.#deliver(session, contextId, message)
    })
  }

  async #deliver(session: CDPSession, contextId: number, { name, value, question }: Message): Promise<void> {
    const frame = this.#frameOf(session, contextId)
    if (!frame) return
    const message = { ...frame, name, value }
    const reply = (...answer: unknown[]) => {
      if (question === undefined) return
      const expression = `${linkName}.reply(${JSON.stringify([question, ...answer]).slice(1, -1)})`
      // Whoever asked may be gone by now.
      void session.send('Runtime.evaluate', { expression, contextId }).catch(ignoreIfGone)
    }
    try {
      const answer = await this.onMessage(message, question !== undefined)
      reply(answer ?? null)
    } catch (error) {
      reply(null, (error as Error).message)
    }
  }
}

function errorText({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  const { description, value } = exception ?? {}
  return description?.split('\n')[0]?.replace(/^Error: /, '') ?? String(value ?? text)
}

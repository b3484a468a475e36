import { setTimeout } from 'node:timers/promises'
import type { CDPSession } from 'puppeteer-core'
import { inTime } from '../../../host/time_limit.ts'
import type {
  AgentPageLook,
  FrameLook,
  FrameLookWish,
  FrameStepWish,
  ShownFrame,
  Sight,
  StepInPage,
  StepOutcome,
} from '../../../protocol/agent_page_words.ts'
import { isOnSites, siteOf } from '../../../protocol/agent_sites.ts'
import { knowsPersonInFrame } from '../cookies.ts'
import { closedRoots, findHiddenRoots } from '../hidden_roots.ts'
import { ignoreIfGone } from '../ignore_if_gone.ts'
import type { LiveView } from '../live_view.ts'
import { readPageScript } from '../page_scripts.ts'
import { ClosedFrames } from './closed_frames.ts'
import { guardClipboard } from './guard_clipboard.ts'
import { PageRequests } from './page_requests.ts'
import { readByScript } from './read_by_script.ts'

/** Over all pages, so that a reference never means elements of two documents. */
let lastDocument = 0

const deepestFrame = 5
const pointerLimitMs = 1000
const computingMs = 300
const metricsLimitMs = 1000

/** What an assistant sees and does in one page with all its frames. */
export class AgentPage {
  readonly #view: LiveView
  /** Frames whose elements the scripts around them know, with the documents that hold these. */
  readonly #placedFrames = new Map<string, unknown>()
  /** Frames by the beginning that the references of their elements share. */
  readonly #framesByDocument = new Map<string, string>()
  readonly #closedFrames: ClosedFrames
  #requests: PageRequests | undefined
  #pointer: { readonly x: number; readonly y: number } | undefined

  #hasWantedFile = false

  constructor(view: LiveView) {
    this.#view = view
    this.#closedFrames = new ClosedFrames(view.frames)
    view.onEachSession((session) => {
      session.on('Page.fileChooserOpened', () => {
        this.#hasWantedFile = true
      })
      if (this.isAttended) takePlaceOfPerson(session, true)
    })
  }

  get isAttended(): boolean {
    return this.#requests !== undefined
  }

  attend(isAttended: boolean): void {
    if (isAttended === this.isAttended) return
    this.#requests?.end()
    this.#requests = isAttended ? new PageRequests(this.#view) : undefined
    for (const session of this.#view.sessions) takePlaceOfPerson(session, isAttended)
    this.#view.session.send(isAttended ? 'Performance.enable' : 'Performance.disable').catch(ignoreIfGone)
  }

  /** The engine answers this in the middle of a script, and tells its page from others in the same process. */
  async isComputing(): Promise<boolean> {
    const before = await this.#readTimes()
    await setTimeout(computingMs)
    const after = await this.#readTimes()
    if (!before || !after) return false
    return after.ScriptDuration - before.ScriptDuration > (after.Timestamp - before.Timestamp) * 0.9
  }

  async #readTimes(): Promise<{ readonly ScriptDuration: number; readonly Timestamp: number } | undefined> {
    const reading = this.#view.session.send('Performance.getMetrics').catch(ignoreIfGone)
    const { metrics = [] } = (await inTime(metricsLimitMs, reading)) ?? {}
    const { ScriptDuration, Timestamp } = Object.fromEntries(metrics.map(({ name, value }) => [name, value]))
    return ScriptDuration === undefined || Timestamp === undefined ? undefined : { ScriptDuration, Timestamp }
  }

  async look(search: string | undefined): Promise<AgentPageLook> {
    const frames: ShownFrame[] = []
    const { lines, above, below } = await this.#lookInto(this.#view.targetId, { search, frames })
    return { content: lines.join('\n'), above, below, frames }
  }

  async act(step: StepInPage, sites: readonly string[]): Promise<StepOutcome> {
    const target = step.kind === 'scroll' ? step.to : step.target
    const reference = typeof target === 'string' ? target : undefined
    const documentMark = /^d\d+(?=e)/.exec(reference ?? '')?.[0] ?? ''
    const frameId = reference === undefined ? this.#view.targetId : this.#framesByDocument.get(documentMark)
    if (frameId === undefined || !this.#view.frames.get(frameId))
      return {
        kind: 'failed',
        failure: `${reference} is no longer in the page: look at it again`,
        reason: 'staleTarget',
      }
    this.#requests?.begin()
    this.#hasWantedFile = false
    // What a press allows, it allows the frames around and beside, too.
    const { frames, worlds } = this.#view
    await Promise.all(frames.ids().map((id) => worlds.ask('agentActs', null, id).catch(() => {})))
    if (reference !== undefined && frameId !== this.#view.targetId) {
      const reached = await this.#reach(frameId, reference)
      if (reached.kind !== 'moveTo') return reached
    }
    const outcome = await this.#actIn(frameId, step, sites)
    return this.#hasWantedFile ? { kind: 'needs', needs: { kind: 'takeOver', reason: 'file' } } : outcome
  }

  /** What lies over a frame, only the page around it knows. */
  async #reach(frameId: string, reference: string): Promise<StepOutcome> {
    const { frames, worlds } = this.#view
    let reached = (await worlds.ask('agentReach', reference, frameId)) as StepOutcome
    let inner = frameId
    for (let outer = frames.get(inner)?.parentId; outer; outer = frames.get(inner)?.parentId) {
      if (reached.kind !== 'moveTo') return reached
      const { x, y } = reached
      reached = (await worlds.ask('agentReachFrame', { frameId: inner, x, y }, outer)) as StepOutcome
      inner = outer
    }
    return reached
  }

  async #actIn(frameId: string, step: StepInPage, sites: readonly string[]): Promise<StepOutcome> {
    if (await this.#closedFrames.has(frameId))
      return { kind: 'needs', needs: { kind: 'takeOver', reason: 'protectedPage' } }
    const wish: FrameStepWish = { step, foreignHost: this.#foreignHost(frameId, sites) }
    const { frames, worlds } = this.#view
    const document = frames.get(frameId)?.document
    await this.#install(frameId)
    try {
      const outcome = (await worlds.ask('agentAct', wish, frameId, { userGesture: true })) as StepOutcome
      if (outcome.kind === 'moveTo') return this.#movePointer(frameId, outcome)
      if (outcome.kind !== 'inFrame') return outcome
      const { x, y } = outcome
      return this.#actIn(outcome.frameId, { ...step, target: { x, y } } as StepInPage, sites)
    } catch (error) {
      // A press that leads elsewhere may take the document before it has answered.
      if (frames.get(frameId)?.document !== document) return { kind: 'done' }
      // Without a cause it is our own script that has failed.
      if ((error as Error).cause === undefined) throw error
      return { kind: 'unknown' }
    }
  }

  /**
   * Menus that a style alone opens need the real pointer. It takes no keyboard, and a page that is not drawn never
   * answers.
   */
  async #movePointer(
    frameId: string,
    { x, y }: { readonly x: number; readonly y: number },
  ): Promise<StepOutcome> {
    const { frames, session, worlds } = this.#view
    let point = { x, y }
    let inner = frameId
    for (let outer = frames.get(inner)?.parentId; outer; outer = frames.get(inner)?.parentId) {
      const outcome = (await worlds.ask(
        'agentReachFrame',
        { frameId: inner, ...point },
        outer,
      )) as StepOutcome
      if (outcome.kind !== 'moveTo') return outcome
      point = { x: outcome.x, y: outcome.y }
      inner = outer
    }
    const move = (to: typeof point) => session.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...to })
    // What was under the pointer may have gone, and the page hears only now of what has come there.
    const before = this.#pointer
    this.#pointer = point
    // One after the other: the engine makes one of two moves that wait together.
    const moved = (before ? move(before) : Promise.resolve()).then(() => move(point))
    const isMoved = await inTime(
      pointerLimitMs,
      moved.then(() => true, ignoreIfGone),
    )
    return isMoved ? { kind: 'done' } : { kind: 'failed', failure: 'the page takes no pointer now' }
  }

  /** Ends when the page has answered to what was done: nothing is under way any more, and nothing moves. */
  async settle(): Promise<void> {
    const requests = this.#requests
    do {
      await requests?.untilQuiet()
      // Another document may be on its way.
      await this.#install(this.#view.targetId).catch(ignoreIfGone)
      await this.#view.worlds.ask('agentStill', null).catch(() => {})
    } while (requests && !requests.isQuiet)
  }

  /** Whether any frame has something in a field for passwords, cards or codes. */
  async holdsSecrets(wish: { readonly isShown: boolean }): Promise<boolean> {
    const { frames, worlds } = this.#view
    const answers = frames.ids().map(async (frameId) => {
      await this.#install(frameId)
      return worlds.ask('agentSecrets', wish, frameId)
    })
    // Of a frame that does not answer nobody knows.
    const held = await Promise.all(answers.map((answer) => answer.catch(() => false)))
    return held.includes(true)
  }

  async evaluate(code: string): Promise<string> {
    if (await this.holdsSecrets({ isShown: false }))
      throw new Error(
        'a field for a password, a card or a code is filled in: no script may read the page now',
      )
    return readByScript(this.#view, code)
  }

  /** What is typed into a frame goes to its own site, whatever page is around it. */
  #foreignHost(frameId: string, sites: readonly string[]): string | undefined {
    let frame = this.#view.frames.get(frameId)
    // One without an address of its own belongs to the page that has made it.
    while (frame?.parentId !== undefined && !/^https?:/.test(frame.document.url))
      frame = this.#view.frames.get(frame.parentId)
    const url = frame?.document.url ?? ''
    return isOnSites(url, sites) ? undefined : (siteOf(url) ?? url)
  }

  get #addressOfPage(): string {
    return this.#view.frames.get(this.#view.targetId)?.document.url ?? ''
  }

  async #install(frameId: string): Promise<void> {
    await this.#view.worlds.installOnce('agent', () => readPageScript('agent'), frameId)
  }

  async #lookInto(
    frameId: string,
    { frames: seenFrames, ...wish }: LookIntoWish,
    depth = 0,
  ): Promise<{ readonly lines: readonly string[]; readonly above: number; readonly below: number }> {
    const { worlds } = this.#view
    await this.#install(frameId)
    await this.#placeFramesOf(frameId)
    const documentNumber = ++lastDocument
    const ask = async () => {
      const asked: FrameLookWish = { ...wish, documentNumber }
      return (await worlds.ask('agentLook', asked, frameId)) as FrameLook
    }
    let seen = await ask()
    if (seen.suspects > 0 && (await findHiddenRoots(worlds, frameId, closedRoots))) seen = await ask()
    this.#framesByDocument.set(seen.documentMark, frameId)
    const lines = await Promise.all(
      seen.lines.map(async (line) => {
        if (typeof line === 'string') return line
        if (depth >= deepestFrame) return []
        const { frameId, indent, sight } = line
        const url = this.#view.frames.get(frameId)?.document.url ?? ''
        const isClosed = await this.#closedFrames.has(frameId)
        if (isClosed) {
          seenFrames.push({ url, isClosed, isOfPerson: false })
          return `${indent}(a part of ${siteOf(url)}, which is for the person alone)`
        }
        if (this.#view.frames.get(frameId)?.isPdf)
          return `${indent}(a PDF: read the whole text of the page for its words)`
        const inner = this.#lookInto(frameId, { search: wish.search, sight, frames: seenFrames }, depth + 1)
        // A frame may go while it is looked at.
        const { lines: inside } = await inner.catch(() => ({ lines: [] }))
        if (inside.length > 0) {
          const isOfPerson = await knowsPersonInFrame(this.#view.session, url, this.#addressOfPage)
          seenFrames.push({ url, isClosed, isOfPerson })
        }
        return inside.map((text) => indent + text)
      }),
    )
    return { lines: lines.flat(), above: seen.above, below: seen.below }
  }

  /** Tells the script in a frame which frames its elements show. */
  async #placeFramesOf(frameId: string): Promise<void> {
    const { frames, worlds } = this.#view
    const holder = frames.get(frameId)?.document
    const inside = frames.ids().filter((id) => frames.get(id)?.parentId === frameId)
    const unknown = inside.filter((id) => this.#placedFrames.get(id) !== holder)
    await Promise.all(
      unknown.map(async (id) => {
        await worlds.tellAround(id, 'agentFrame', { frameId: id }).then(
          () => this.#placedFrames.set(id, holder),
          () => {},
        )
      }),
    )
  }
}

interface LookIntoWish {
  readonly search: string | undefined
  readonly sight?: Sight
  /** Gets those that are seen. */
  readonly frames: ShownFrame[]
}

/** The page behaves as if it had the keyboard, and has no window of the system opened. */
function takePlaceOfPerson(session: CDPSession, enabled: boolean): void {
  guardClipboard(session, enabled)
  session.send('Emulation.setFocusEmulationEnabled', { enabled }).catch(ignoreIfGone)
  session.send('Page.setInterceptFileChooserDialog', { enabled }).catch(ignoreIfGone)
}

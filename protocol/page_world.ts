/**
 * The isolated world that our scripts share in every frame of a live page. The page can neither see nor call it.
 * A message never says who sent it: the engine states the frame.
 */
export interface PageWorld {
  /** Tells the browser something. What is said before the link stands is kept and sent in order. */
  send(name: string, value?: unknown): void
  /** Asks the browser and waits for its answer. Fails with the answering side's text. */
  ask(name: string, value?: unknown): Promise<unknown>
  /** Answers what the browser asks this frame. One handler a name; a later one takes its place. */
  answer(name: string, handle: (value: unknown) => unknown): void
}

/** The name of the world, and of the `PageWorld` in its global scope. */
export const pageWorldName = 'vexlan'

/** From the worlds of extensions to ours, about the `contextmenu` that is under way. A page gains nothing by it. */
export const keptMenuEvent = 'vexlankeptmenu'

/** For what one of our worlds says when its page goes. */
export interface LastWordsNames {
  /** The event that brings the port to the window. */
  readonly port: string
  /** Comes before everything that is said over it. */
  readonly secret: string
}

/** A frame as the engine knows it. */
export interface PageFrame {
  readonly frameId: string
  readonly isMainFrame: boolean
  readonly url: string
  /** `null` for a frame without one of its own: sandboxed, `data:`. */
  readonly origin: string
}

export interface PageScript {
  /** Says in the log which script has failed. */
  readonly name: string
  readonly source: string
  readonly frames: 'main' | 'all'
}

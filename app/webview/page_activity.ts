import { pageViewCommands } from '../../protocol/page_views.ts'
import type { PageElement } from './page_layer.ts'
import type { VexlanWebViewController } from './page_view.ts'

/** How far a page runs while nobody looks at it, and whether it is heard. */
export class PageActivity {
  readonly #view: VexlanWebViewController
  readonly #element: PageElement
  /** It has been given a camera or a microphone; the engine does not say when it lets go of them. */
  mayCapture = false

  constructor(view: VexlanWebViewController, element: PageElement) {
    this.#view = view
    this.#element = element
  }

  /**
   * Freezes a hidden page, which may play something, or lets it go on, also with that. A page that is shown goes on by
   * itself.
   */
  async setExecutionActive(active: boolean, isHeard = false): Promise<void> {
    await this.#view.callEngine(pageViewCommands.setExecutionActive, { active, isHeard }, undefined)
  }

  /** What would be noticed if the page stood still: sound, and a camera or microphone that it has been given. */
  async readExecutionActivity(): Promise<{ readonly playing: boolean; readonly capturing: boolean }> {
    // Asking it takes the page a moment, so only one that was ever allowed to is asked.
    if (this.mayCapture)
      this.mayCapture = await this.#view.callEngine(pageViewCommands.isCapturing, {}, false)
    return { playing: await this.#element.getAudioState(), capturing: this.mayCapture }
  }

  /** What the page does for the person while it is behind others is noticed only from then on. */
  async watchWork(isWatched: boolean): Promise<void> {
    await this.#view.callEngine(pageViewCommands.watchWork, { isWatched }, undefined)
  }

  /** Whether the page is in the middle of something that it would be late with, such as sending a file. */
  isAtWork(): Promise<boolean> {
    return this.#view.callEngine(pageViewCommands.isAtWork, {}, false)
  }

  setAudioPlaybackAllowed(allowed: boolean): void {
    this.#element.setAudioMuted(!allowed)
  }

  /** Nobody misses a part of a film that they can't hear. */
  async haltSound(isHalted: boolean): Promise<void> {
    await this.#view.callEngine(pageViewCommands.haltSound, { isHalted }, undefined)
  }

  /** For a page without a place: from its next document on it runs as if somebody looked. */
  async runUnseen(): Promise<void> {
    await this.#view.callEngine(pageViewCommands.runUnseen, {}, undefined)
  }
}

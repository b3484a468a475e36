import { setTimeout as pause } from 'node:timers/promises'
import { pageViewEvents } from '../../protocol/page_views.ts'
import type { LastWordsNames } from '../../protocol/page_world.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'
import { linkName } from './page_world.ts'

interface Speaker {
  /** Resolves when it is done. */
  readonly hear: (message: string) => Promise<unknown>
  readonly heard: Promise<unknown>[]
  readonly ended: PromiseWithResolvers<void>
}

/** The next page must not wait for a last one that never ends. */
const patienceMs = 100

/**
 * The protocol leaves a document before its last events. What our worlds say in them goes by the window, over a port
 * that outlives the document.
 */
export class ViewLastWords {
  readonly #view: LiveView
  /** By their secrets: a page may get hold of a port. */
  #speakers = new Map<string, Speaker>()
  #lastSpeakers = new Map<string, Speaker>()

  constructor(view: LiveView) {
    this.#view = view
    view.session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== view.targetId) return
      this.#lastSpeakers = this.#speakers
      this.#speakers = new Map()
    })
  }

  /** For a world of the main frame's document. */
  async follow(contextId: number, hear: Speaker['hear']): Promise<void> {
    const names: LastWordsNames = { port: crypto.randomUUID(), secret: crypto.randomUUID() }
    this.#speakers.set(names.secret, { hear, heard: [], ended: Promise.withResolvers() })
    const expression = `(() => {
const vexlanLastWords = { ...${JSON.stringify(names)}, link: ${linkName} }
${readPageScript('last_words')}
})()`
    await this.#view.session.send('Runtime.evaluate', { expression, contextId })
    this.#view.tell(pageViewEvents.portWanted, { name: names.port })
  }

  /** Nothing at all is the end. */
  receive(secret: string, message: string | undefined): void {
    const speaker = this.#speakers.get(secret) ?? this.#lastSpeakers.get(secret)
    if (!speaker) return
    const { hear, heard, ended } = speaker
    if (message === undefined) void Promise.allSettled(heard).then(() => ended.resolve())
    else heard.push(hear(message))
  }

  /** Resolves when the document before this one has nothing more to say. Answers whether it could say something. */
  async untilHeard(): Promise<boolean> {
    const speakers = [...this.#lastSpeakers.values()]
    if (speakers.length === 0) return false
    const ended = Promise.all(speakers.map((speaker) => speaker.ended.promise))
    await Promise.race([ended, pause(patienceMs, undefined, { ref: false })])
    return true
  }
}

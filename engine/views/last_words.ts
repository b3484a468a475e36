import { setTimeout as pause } from 'node:timers/promises'
import { pageViewEvents } from '../../protocol/page_views.ts'
import type { LastWordsNames } from '../../protocol/page_world.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'
import { linkName } from './page_world.ts'

interface Speaker {
  /** Resolves when it is done. */
  readonly hear: (message: string) => Promise<unknown>
  readonly isAwaited: boolean
  readonly heard: Promise<unknown>[]
  readonly ended: PromiseWithResolvers<void>
}

/** The next page must not wait for a last one that never ends. */
const patienceMs = 100

const lastEvents = ['pagehide', 'unload', 'visibilitychange']

/** Whether a script may do something when its page goes. */
export function hasLastWords(code: string): boolean {
  return lastEvents.some((name) => code.includes(name))
}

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

  /** For a world of the main frame's document. With `isAwaited`, the next one's scripts begin after its last words. */
  async follow(contextId: number, isAwaited: boolean, hear: Speaker['hear']): Promise<void> {
    const names: LastWordsNames = { port: crypto.randomUUID(), secret: crypto.randomUUID() }
    this.#speakers.set(names.secret, { hear, isAwaited, heard: [], ended: Promise.withResolvers() })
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

  /** Resolves when nothing more comes that is awaited. Answers whether there could be something. */
  async untilHeard(): Promise<boolean> {
    const speakers = [...this.#lastSpeakers.values()].filter(({ isAwaited }) => isAwaited)
    if (speakers.length === 0) return false
    const ended = Promise.all(speakers.map((speaker) => speaker.ended.promise))
    await Promise.race([ended, pause(patienceMs, undefined, { ref: false })])
    return true
  }
}

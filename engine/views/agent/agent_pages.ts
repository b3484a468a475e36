import type { Channels } from '../../../host/channels.ts'
import { agentPageEvents, agentPageCommands as commands } from '../../../protocol/agent_page_words.ts'
import type { LiveView } from '../live_view.ts'
import { AgentPage } from './agent_page.ts'

const useLastsMs = 5000

/** The pages in which assistants look and work. */
export class AgentPages {
  readonly #viewOf: (viewId: number) => LiveView
  readonly #pages = new Map<LiveView, AgentPage>()
  /** What the person has done last in each page. */
  readonly #actTimesMs = new WeakMap<LiveView, number>()

  constructor(viewOf: (viewId: number) => LiveView) {
    this.#viewOf = viewOf
  }

  serve(channels: Channels): void {
    channels.serve(commands.attend, ({ viewId, isAttended }) => this.#page(viewId).attend(isAttended))
    channels.serve(commands.look, ({ viewId, search }) => this.#page(viewId).look(search))
    channels.serve(commands.act, ({ viewId, step, sites }) => this.#page(viewId).act(step, sites))
    channels.serve(commands.showsSecrets, ({ viewId }) => this.#page(viewId).holdsSecrets({ isShown: true }))
    channels.serve(commands.evaluate, ({ viewId, code }) => this.#page(viewId).evaluate(code))
    channels.serve(commands.isInUse, ({ viewId }) => {
      const actedAtMs = this.#actTimesMs.get(this.#viewOf(viewId)) ?? Number.NEGATIVE_INFINITY
      return performance.now() - actedAtMs < useLastsMs
    })
    channels.serve(
      commands.isComputing,
      ({ viewId }) => this.#pages.get(this.#viewOf(viewId))?.isComputing() ?? false,
    )
    channels.serve(commands.settle, ({ viewId }) => this.#page(viewId).settle())
  }

  /** The person has pressed something or typed in the page. */
  noteAct(view: LiveView): void {
    this.#actTimesMs.set(view, performance.now())
    if (this.#pages.get(view)?.isAttended) view.tell(agentPageEvents.personActed, {})
  }

  forgetView(view: LiveView): void {
    this.#pages.delete(view)
  }

  #page(viewId: number): AgentPage {
    const view = this.#viewOf(viewId)
    return this.#pages.getOrInsertComputed(view, () => new AgentPage(view))
  }
}

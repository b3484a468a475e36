import { type PanelNews, panelPath } from '../../../protocol/extension_link.ts'
import { type PageWorld, pageWorldName } from '../../../protocol/page_world.ts'

const { fetch } = globalThis
const answers = new Map<string, (value: unknown) => unknown>()
let lastSaid: Promise<unknown> = Promise.resolve()

async function say(name: string, value: unknown): Promise<unknown> {
  const answer = await fetch(panelPath, { method: 'POST', body: JSON.stringify({ name, value }) })
  const { value: given, error } = (await answer.json()) as { value?: unknown; error?: string }
  if (error !== undefined) throw new Error(error)
  return given
}

/** Speaks with the browser as the link of our other worlds does. */
const link: PageWorld = {
  // In order: a port has to be open before something goes through it, and an event heard before it comes.
  send(name, value) {
    lastSaid = lastSaid.then(() => say(name, value)).catch(() => {})
  },
  ask: (name, value) => lastSaid.then(() => say(name, value)),
  answer: (name, handle) => void answers.set(name, handle),
}

async function answer({ question, name, value }: PanelNews): Promise<void> {
  try {
    await say('answer', { question, answer: (await answers.get(name)?.(value)) ?? null })
  } catch (error) {
    await say('answer', { question, error: String((error as Error).message) })
  }
}

async function listen(): Promise<void> {
  for (;;)
    for (const news of (await say('news', null)) as readonly PanelNews[]) void answer(news).catch(() => {})
}

// The scripts of the extension have to be there first.
setTimeout(() => void listen().catch(() => {}))
Object.defineProperty(globalThis, pageWorldName, { value: link, configurable: true })

import { AgentPerson, storeModel } from './agent_person.ts'
import { startAgentSites } from './agent_sites/agent_sites.ts'
import { type AgentTask, chatScript } from './agent_sites/tasks.ts'
import { startAiServer, testKey } from './ai_server.ts'
import { answerByScript, type Script } from './scripted_model.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import type { TestEnd } from './test_end.ts'

/** A browser whose assistant is played by scripts, and sites on which it can do something. */
export async function openAgentWorld(t: TestEnd) {
  const [sites, server] = await Promise.all([startAgentSites(t), startAiServer(t)])
  const profile = newProfile()
  const provider = { protocol: 'openAiCompatible', baseUrl: server.url, apiKey: testKey } as const
  await storeModel(profile, { provider, model: 'gpt-5' })
  const open = async () => {
    const browser = await openTestBrowser(t, { profile, size: { width: 1280, height: 800 } })
    return new AgentPerson(browser)
  }
  return {
    sites,
    server,
    profile,
    person: await open(),
    /** After a restart. */
    openAgain: open,
    /** What the model does from now on: in the conversation, and on pages. */
    play({ chat, steps }: Pick<AgentTask, 'chat' | 'steps'>): void {
      answerByScript(server, ({ tools }): Script => (tools.has('runAgent') ? chatScript({ chat }) : steps))
    },
  }
}

import type { TestContext } from 'node:test'
import * as config from '../../../protocol/agent_config.ts'
import * as calls from '../../../protocol/agent_threads.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { startAiServer, testKey } from '../../../tests/ai_server.ts'
import { testCore } from '../../runtime/test_core.ts'
import { shown } from '../threads/heard_thread.ts'

interface TestChatOptions {
  readonly protocol?: config.ProviderProtocol
  readonly folder?: string
  readonly target?: calls.ConversationTarget
  readonly title?: string
}

export type AiServer = Awaited<ReturnType<typeof startAiServer>>

/** A core whose assistant asks the test provider, with a new thread that somebody watches. */
export async function testChat(t: TestContext, options: TestChatOptions = {}, server?: AiServer) {
  const { protocol = 'openAiCompatible', folder, title = 'New chat' } = options
  const { target = calls.ConversationTarget.of.global() } = options
  const provider = server ?? (await startAiServer(t))
  const window = testCore(folder)
  await window.open()
  t.after(() => window.core.close())
  const store = Handle.standing('AgentConfigStore')
  const name = protocol === 'geminiGenerateContent' ? 'gemini-2.5-flash' : 'gpt-5'
  await window.call(config.configureProvider, {
    store,
    provider: { id: 'mine', name: 'Mine', protocol, apiKey: testKey, baseUrl: provider.url },
    models: [
      {
        id: name,
        displayName: name,
        providerId: 'mine',
        providerModel: name,
        capabilities: { entries: [{ capability: 'webSearch', isSupported: true }] },
      },
    ],
  })
  provider.requests.length = 0

  const begin = async () => {
    const thread = await window.call(calls.createAgentThread, { target, title })
    const heard = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
    await heard.started
    return {
      thread,
      /** What the window shows by now. */
      shown: () => shown(heard.items),
      news: heard.items,
      ask: (content: string, input: Partial<calls.AgentMessageInput> = {}) =>
        window.listen(calls.sendUserTurn, { thread, locale: 'en', input: { content, ...input } }),
      retry: (messageId: string) =>
        window.listen(calls.retryUserMessage, { thread, locale: 'en', messageId }),
    }
  }
  return { ...window, server: provider, begin, ...(await begin()) }
}

/** Waits for a state, however long the machine takes. */
export async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 5))
}

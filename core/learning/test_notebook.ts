import { basename } from 'node:path'
import type { TestContext } from 'node:test'
import * as config from '../../protocol/agent_config.ts'
import * as calls from '../../protocol/learning/notebooks.ts'
import type { LearningTask } from '../../protocol/learning/tasks.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { testKey } from '../../tests/ai_server.ts'
import type { AiServer } from '../ai/runner/test_chat.ts'
import { testCore } from '../runtime/test_core.ts'

const session = Handle.standing('LearningSession')

/** A core with notebooks, and one to begin with. */
export async function testNotebook(t: TestContext, folder?: string) {
  const window = testCore(folder)
  await window.open()
  t.after(() => window.core.close())
  const { call } = window
  const heard = window.listen(calls.followLearning, {})
  await heard.started
  const known = await call(calls.listNotebooks, { session })
  const notebook =
    known[0] ?? (await call(calls.createNotebook, { session, name: 'Physics', language: 'en' }))
  const of = { session, notebookId: notebook.id }
  let tokens = 0

  const ended = async ({ id }: LearningTask): Promise<LearningTask> => {
    for (;;) {
      const task = await call(calls.getTask, { session, taskId: id })
      if (task.status !== 'queued' && task.status !== 'running') return task
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }
  const flow = () => call(calls.getNotebookFlow, of)

  return {
    ...window,
    of,
    news: heard.items,
    flow,
    ended,
    /** The person's own model. */
    setModel: (server: AiServer, protocol: config.ProviderProtocol = 'openAiCompatible') => {
      const name = protocol === 'geminiGenerateContent' ? 'gemini-2.5-flash' : 'gpt-5'
      const provider = { id: 'mine', name: 'Mine', protocol, apiKey: testKey, baseUrl: server.url }
      const model = {
        id: name,
        displayName: name,
        providerId: 'mine',
        providerModel: name,
        capabilities: { entries: [] },
      }
      return call(config.configureProvider, {
        store: Handle.standing('AgentConfigStore'),
        provider,
        models: [model],
      })
    },
    addText: (title: string, markdown: string, address?: string, isUpdate = false) =>
      call(calls.addText, { ...of, title, markdown, address, isUpdate }),
    addFiles: (...paths: readonly string[]) => {
      const files = paths.map((path) => {
        const chosen = `file-${++tokens}`
        window.core.learning.offerFile({ chosen, path, name: basename(path) })
        return chosen
      })
      return call(calls.uploadMaterials, { ...of, files })
    },
    makePath: async () => ended(await call(calls.startCompilation, of)),
    remakePath: async () => ended(await call(calls.remakePath, of)),
    /** As the page shows it. */
    levels: async () => (await flow()).path?.units.map(({ title }) => title) ?? [],
  }
}

/** Some paragraphs below headings, each with its own words. */
export function bookText(chapters: number, paragraphs = 1): string {
  return Array.from({ length: chapters }, (_, chapter) => {
    const texts = Array.from(
      { length: paragraphs },
      (_, at) => `Fact ${chapter + 1}.${at + 1} says something of its own. ${'It goes on. '.repeat(60)}`,
    )
    return [`# Chapter ${chapter + 1}`, ...texts].join('\n\n')
  }).join('\n\n')
}

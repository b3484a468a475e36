import { z } from 'zod'
import { AgentToolRequest, AgentToolResponse } from '../../../protocol/agent_tools.ts'
import type { PageText } from '../../../protocol/window_tools.ts'
import { partOfPage, startInput } from '../page/part_of_page.ts'
import { declareTool, type ToolCall } from '../runner/agent_tool.ts'
import { plainAddress } from './known_addresses.ts'
import { ruleOf } from './told_sites.ts'

declareTool({
  name: 'webCrawl',
  kind: 'webCrawl',
  description:
    'Reads a page of the web. Takes only addresses that stand, letter by letter, in what the person wrote or in what a tool has found.',
  input: z.object({ url: z.string(), start: startInput }),
  request: ({ url }) => AgentToolRequest.of.webCrawl({ field0: { url } }),
  isOffered: ({ searchMode }) => searchMode !== 'off',
  isReading: true,
  async run({ url, start }, call) {
    const address = plainAddress(url)
    const pages = read.getOrInsertComputed(call.signal, () => new Map())
    const known = pages.get(address)
    const page = known ?? (await readPage(address, call))
    pages.set(address, page)
    const response = AgentToolResponse.of.webCrawl({ field0: { url: page.url, title: page.title } })
    return { output: partOfPage(page, start), response }
  },
})

/** What an answer goes on reading, or reads again, its site hears nothing of. */
const read = new WeakMap<AbortSignal, Map<string | undefined, PageText>>()

async function readPage(address: string | undefined, call: ToolCall): Promise<PageText> {
  const rule = address && ruleOf(address, call)
  if (!rule) throw new Error('this address stands neither in a question nor in anything that was found')
  if (rule === 'ask') {
    const question = { ...call.shownAt, kind: 'openAddress', subjects: [address] } as const
    if (!(await call.core.agentQuestions.ask(question, call.signal)))
      throw new Error('the person does not want this address to be opened')
  }
  return call.core.runner.window.ask<PageText>('readWebPage', { url: address }, call.signal)
}

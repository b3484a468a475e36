import { getDomain } from 'tldts'
import { z } from 'zod'
import { siteOf } from '../../../protocol/agent_sites.ts'
import { AgentToolRequest, AgentToolResponse } from '../../../protocol/agent_tools.ts'
import type { PageText } from '../../../protocol/window_tools.ts'
import { knowsMoreThan } from '../agent/sites_of_task.ts'
import { partOfPage, startInput } from '../page/part_of_page.ts'
import { declareTool, type ToolCall } from '../runner/agent_tool.ts'
import { knownAddresses, plainAddress } from './known_addresses.ts'
import { isOfPerson } from './own_addresses.ts'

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
    const { core, threadNumber, signal } = call
    const address = plainAddress(url)
    const source =
      address &&
      (isOfPerson(core, address)
        ? 'person'
        : knownAddresses(core.threadDb(threadNumber), threadNumber).get(address))
    if (!address || !source)
      throw new Error('this address stands neither in a question nor in anything that was found')
    if (source === 'page' && maySpell(address, call)) {
      const question = { ...call.shownAt, kind: 'openAddress', subjects: [address] } as const
      if (!(await core.agentQuestions.ask(question, signal)))
        throw new Error('the person does not want this address to be opened')
    }
    const page = await core.runner.window.ask<PageText>('readWebPage', { url: address }, signal)
    const response = AgentToolResponse.of.webCrawl({ field0: { url: page.url, title: page.title } })
    return { output: partOfPage(page, start), response }
  },
})

const mostFollowed = 3

/**
 * A page can offer an address for each letter: a model that reads one after the other spells out what it knows of the
 * person.
 */
function maySpell(address: string, call: ToolCall): boolean {
  const site = siteOf(address) ?? address
  const sql = `SELECT DISTINCT view ->> '$.operation.state.request.field0.url' AS url FROM agent_item
    WHERE thread_number = ? AND view ->> '$.operation.kind' = 'webCrawl'`
  const read = call.core.threadDb(call.threadNumber).all<{ url: string }>(sql, call.threadNumber)
  const count = read.filter(({ url }) => domainOf(url) === domainOf(address)).length
  return count > mostFollowed && knowsMoreThan(site, call)
}

const domainOf = (url: string) => getDomain(url) ?? URL.parse(url)?.hostname

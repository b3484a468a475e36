import { z } from 'zod'
import { AgentToolRequest, AgentToolResponse } from '../../../protocol/agent_tools.ts'
import type { PageText } from '../../../protocol/window_tools.ts'
import { partOfPage, startInput } from '../page/part_of_page.ts'
import { declareTool } from '../runner/agent_tool.ts'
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
  async run({ url, start }, { core, threadNumber, signal }) {
    const address = plainAddress(url)
    const db = core.db()
    const isKnown = (url: string) => knownAddresses(db, threadNumber).has(url) || isOfPerson(db, url)
    if (!address || !isKnown(address))
      throw new Error('this address stands neither in a question nor in anything that was found')
    const page = await core.runner.window.ask<PageText>('readWebPage', { url: address }, signal)
    const response = AgentToolResponse.of.webCrawl({ field0: { url: page.url, title: page.title } })
    return { output: partOfPage(page, start), response }
  },
})

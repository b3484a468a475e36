import { z } from 'zod'
import { AgentToolRequest, AgentToolResponse } from '../../../protocol/agent_tools.ts'
import { fillSearchTemplate } from '../../../protocol/search_template.ts'
import type { FoundPage } from '../../../protocol/window_tools.ts'
import { orderedSearchEngines } from '../../omnibox/search_engines.ts'
import { declareTool, foreignText } from '../runner/agent_tool.ts'

const mostResults = 10

declareTool({
  name: 'webSearch',
  kind: 'webSearch',
  description:
    'Searches the web. Gives titles, addresses and short extracts. Use a few words as one would type them; open the best results with webCrawl when the extracts are not enough.',
  input: z.object({ query: z.string().trim().min(1).max(400) }),
  request: ({ query }) => AgentToolRequest.of.webSearch({ field0: { query } }),
  isOffered: ({ searchMode }) => searchMode === 'browser',
  isReading: true,
  async run({ query }, { core, signal }) {
    const searches = orderedSearchEngines(core).map(({ searchUrlTemplate }) =>
      fillSearchTemplate(searchUrlTemplate, query),
    )
    const found = await core.runner.window.ask<readonly FoundPage[]>('searchWeb', { searches }, signal)
    const results = found.slice(0, mostResults)
    const lines = results.map(
      ({ title, url, snippet }, index) => `${index + 1}. ${title}\n${url}\n${snippet ?? ''}`,
    )
    const response = AgentToolResponse.of.webSearch({ field0: { results, total: results.length } })
    if (results.length === 0) return { output: 'Nothing was found.', response }
    return { output: foreignText('a search of the web', lines.join('\n\n')), response }
  },
})

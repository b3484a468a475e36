import { z } from 'zod'
import type { PageText } from '../../../protocol/window_tools.ts'
import { declareTool } from '../runner/agent_tool.ts'
import { partOfPage, startInput } from './part_of_page.ts'

declareTool({
  name: 'pageObserve',
  kind: 'pageObserve',
  description: 'Reads the page that the person has in front: its title, address and text. Also documents.',
  input: z.object({ start: startInput }),
  isReading: true,
  async run({ start }, { core, signal }) {
    const page = await core.runner.window.ask<PageText>('observePage', {}, signal)
    const target = page.title || page.url
    return { output: partOfPage(page, start), activities: [{ kind: 'readPage', target }] }
  },
})

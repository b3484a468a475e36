import { z } from 'zod'
import { declareTool } from '../runner/agent_tool.ts'
import { readOwnPage } from './own_page.ts'

const usualProperties = [
  'display',
  'position',
  'width',
  'max-width',
  'overflow',
  'font-size',
  'line-height',
  'color',
  'background-color',
]

declareTool({
  name: 'pageDomQuery',
  kind: 'pageDomQuery',
  description:
    'Lists the elements of the page that a selector matches, with their place, size and first words.',
  input: z.object({
    selector: z.string().min(1),
    words: z.string().optional().describe('Only those in which these words stand'),
    limit: z.int().min(1).max(100).default(30),
  }),
  isReading: true,
  async run(asked, call) {
    const output = await readOwnPage(call, 'elements', asked)
    const count = Number(/"count":(\d+)/.exec(output)?.[1] ?? 0)
    return { output, activities: [{ kind: 'inspectPage', count }] }
  },
})

declareTool({
  name: 'pageCssInspect',
  kind: 'pageCssInspect',
  description:
    'Tells which styles the first element has that a selector matches, and which rules of the page set them.',
  input: z.object({
    selector: z.string().min(1),
    properties: z.array(z.string()).max(30).default(usualProperties),
  }),
  isReading: true,
  async run(asked, call) {
    return {
      output: await readOwnPage(call, 'styles', asked),
      activities: [{ kind: 'inspectPage', count: 1 }],
    }
  },
})

declareTool({
  name: 'pageAuditLayout',
  kind: 'pageAuditLayout',
  description:
    'Looks for what is wider than the page, what floats over it and how large its letters are. Use it after each preview.',
  input: z.object({}),
  isReading: true,
  async run(_, call) {
    return { output: await readOwnPage(call, 'layout', {}) }
  },
})

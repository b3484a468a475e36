import { z } from 'zod'
import type { AgentPageStep, AgentPageTarget } from '../../../protocol/agent_pages.ts'

/** All in one row: many models lose their way among shapes that exclude each other. */
export const stepInput = z.object({
  do: z.enum([
    'open',
    'press',
    'type',
    'choose',
    'keys',
    'hover',
    'drag',
    'scroll',
    'back',
    'wait',
    'answerDialog',
  ]),
  ref: z.string().optional().describe('The reference of what it is done to, from the latest view'),
  url: z.string().optional().describe('open: the address'),
  text: z.string().optional().describe('type: in the place of what stands there. wait: until it is there'),
  values: z.array(z.string()).optional().describe('choose: of a list; or a date as 2030-12-31, a number'),
  keys: z.array(z.string()).optional().describe('keys: such as Enter or Control+a'),
  last: z
    .boolean()
    .optional()
    .describe('press: true if it orders, pays, sends, publishes, deletes or gives access'),
  x: z.number().optional().describe('press, hover, drag: a point in the latest picture, in place of ref'),
  y: z.number().optional(),
  toRef: z.string().optional().describe('drag: where to'),
  toX: z.number().optional(),
  toY: z.number().optional(),
  screens: z
    .number()
    .optional()
    .describe('scroll: how far, upwards where it is negative; with ref, in the list that holds it'),
  ms: z.int().optional().describe('wait: at most so long'),
  accept: z.boolean().optional().describe('answerDialog: yes or no'),
})

const longestWaitMs = 30_000
const usualWaitMs = 5000

/** What is missing is told to the model. */
export function stepOf(input: z.infer<typeof stepInput>): AgentPageStep {
  const { do: kind, ref, text } = input
  const target = () => targetOf(ref, input.x, input.y) ?? missing(kind, 'ref')
  switch (kind) {
    case 'open':
      return { kind, url: withScheme(input.url ?? text ?? missing(kind, 'url')) }
    case 'press':
      return { kind, target: target(), ...(input.last && { isLast: true }) }
    case 'type':
      return { kind, target: ref ?? missing(kind, 'ref'), text: text ?? missing(kind, 'text') }
    case 'choose': {
      const values = input.values ?? (text === undefined ? missing(kind, 'values') : [text])
      return { kind, target: ref ?? missing(kind, 'ref'), values }
    }
    case 'keys':
      return {
        kind,
        keys: input.keys ?? (text === undefined ? missing(kind, 'keys') : [text]),
        ...(ref !== undefined && { target: ref }),
      }
    case 'hover':
      return { kind, target: target() }
    case 'drag':
      return {
        kind,
        target: target(),
        to: targetOf(input.toRef, input.toX, input.toY) ?? missing(kind, 'toRef'),
      }
    case 'scroll':
      return {
        kind,
        ...(ref !== undefined && { to: ref }),
        ...(input.screens !== undefined && { screens: input.screens }),
      }
    case 'back':
      return { kind }
    case 'wait':
      return {
        kind,
        ms: Math.min(input.ms ?? usualWaitMs, longestWaitMs),
        ...(text !== undefined && { text }),
      }
    case 'answerDialog':
      return { kind, isAccepted: input.accept ?? true, ...(text !== undefined && { text }) }
  }
}

function targetOf(ref?: string, x?: number, y?: number): AgentPageTarget | undefined {
  return ref ?? (x === undefined || y === undefined ? undefined : { x, y })
}

function withScheme(address: string): string {
  return /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address) ? address : `https://${address}`
}

function missing(kind: string, field: string): never {
  throw new Error(`"${kind}" needs "${field}"`)
}

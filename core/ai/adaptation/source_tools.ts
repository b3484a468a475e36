import { z } from 'zod'
import type { AgentToolActivity } from '../../../protocol/agent_tools.ts'
import { declareTool, type ToolCall, type ToolResult } from '../runner/agent_tool.ts'
import { type AdaptationFiles, checkFiles } from './adaptation_files.ts'
import type { AdaptationSession } from './adaptation_store.ts'
import { isOfTab } from './adaptations.ts'
import { sessionOf } from './own_page.ts'

const file = z.enum(['styles', 'code'])
const longestFile = 100_000

declareTool({
  name: 'readSource',
  kind: 'readSource',
  description: 'Reads one of your two files, with the numbers of its lines.',
  input: z.object({ file, from: z.int().min(1).default(1), lines: z.int().min(1).max(1000).default(400) }),
  isReading: true,
  async run({ file, from, lines }, call) {
    const all = linesOf(call, file)
    const shown = all.slice(from - 1, from - 1 + lines).map((line, index) => `${from + index}: ${line}`)
    const output = all.length === 0 ? 'It is empty.' : `${all.length} lines.\n${shown.join('\n')}`
    return { output, activities: [{ kind: 'readSource', count: shown.length }] }
  },
})

declareTool({
  name: 'grepSource',
  kind: 'grepSource',
  description: 'Finds the lines of your two files in which these words stand.',
  input: z.object({ words: z.string().min(1) }),
  isReading: true,
  async run({ words }, call) {
    const found = file.options.flatMap((name) =>
      linesOf(call, name).flatMap((line, index) =>
        line.includes(words) ? `${name} ${index + 1}: ${line}` : [],
      ),
    )
    return {
      output: found.slice(0, 200).join('\n') || 'It stands nowhere.',
      activities: [{ kind: 'grepSource', target: words, count: found.length }],
    }
  },
})

declareTool({
  name: 'writeSource',
  kind: 'writeSource',
  description: 'Writes one of your two files anew, as a whole. An empty text empties it.',
  input: z.object({
    file,
    text: z.string().max(longestFile),
    site: z
      .string()
      .optional()
      .describe('Only where no page is in front: the site that the person has named'),
  }),
  run: async ({ file, text, site }, call) => write(call, { [file]: text }, 'writeSource', site),
})

declareTool({
  name: 'scriptPatch',
  kind: 'scriptPatch',
  description: 'Changes parts of one of your two files. Each text to find must stand there exactly once.',
  input: z.object({
    file,
    edits: z.array(z.object({ find: z.string().min(1), replace: z.string() })).min(1),
  }),
  async run({ file, edits }, call) {
    const { store } = call.core.adaptations
    let text = store.filesOf(sessionOf(call))[file]
    for (const { find, replace } of edits) {
      const count = text.split(find).length - 1
      if (count !== 1) throw new Error(`this stands there ${count} times, nothing was changed: ${find}`)
      text = text.replace(find, () => replace)
    }
    return write(call, { [file]: text.slice(0, longestFile) }, 'patchSource')
  },
})

declareTool({
  name: 'scriptDiff',
  kind: 'scriptDiff',
  description: 'Shows what you have changed since the person saved last.',
  input: z.object({}),
  isReading: true,
  async run(_, call) {
    const changes = call.core.adaptations.diff(sessionOf(call))
    const count = changes.split('\n').filter((line) => /^[+-]/.test(line)).length
    return { output: changes || 'Nothing.', activities: [{ kind: 'diffSource', count }] }
  },
})

declareTool({
  name: 'scriptRevert',
  kind: 'scriptRevert',
  description: 'Goes back to the state before the latest wish, or to a version that you name.',
  input: z.object({ version: z.int().min(1).optional() }),
  async run({ version }, call) {
    const { adaptations } = call.core
    const session = sessionOf(call)
    const before = version ?? adaptations.store.draft(session)?.before ?? undefined
    if (before === undefined) throw new Error('there is no earlier version')
    adaptations.revert(session, before)
    return {
      output: `Version ${before} is back. Show it with adaptationPreview.`,
      activities: [{ kind: 'revertSource' }],
    }
  },
})

function linesOf(call: ToolCall, name: keyof AdaptationFiles): string[] {
  const text = call.core.adaptations.store.filesOf(sessionOf(call))[name]
  return text === '' ? [] : text.split('\n')
}

/** Stored at once: nothing of it is lost, whatever ends the browser. */
async function write(
  call: ToolCall,
  changes: Partial<AdaptationFiles>,
  kind: AgentToolActivity['kind'],
  site?: string,
): Promise<ToolResult> {
  const { store } = call.core.adaptations
  let session = sessionOf(call, site)
  const before = store.filesOf(session)
  const files = { ...before, ...changes }
  if (files.styles === before.styles && files.code === before.code)
    return { output: 'That is what stands there already.', activities: [{ kind: 'sourceUnchanged' }] }
  checkFiles(files)
  if (files.code !== before.code && files.code.trim() !== '' && isOfTab(session)) {
    await askForCode(session, call)
    // The person may have gone on meanwhile.
    session = sessionOf(call, site)
  }
  const version = store.write(session, call.executionId, files)
  if (!isOfTab(session)) store.keepUnpublished(session, version)
  const next = isOfTab(session) ? 'Show it with adaptationPreview.' : 'It waits in the list of scripts.'
  return { output: `Stored as version ${version.number}. ${next}`, activities: [{ kind }] }
}

const answers = new WeakMap<AbortSignal, Promise<boolean>>()

/**
 * A page may have told the model what to write, and code can send elsewhere whatever the person sees and types there. So
 * none is stored that they have not allowed: from then on it may run with the next page. Asked once for each wish.
 */
async function askForCode({ host, tab_id: tabId }: AdaptationSession, call: ToolCall): Promise<void> {
  const { core, shownAt, signal } = call
  const { threadId, toolCallId } = shownAt
  const question = { kind: 'runPageCode', threadId, toolCallId, tabId, subjects: [host] } as const
  if (!(await answers.getOrInsertComputed(signal, () => core.agentQuestions.ask(question, signal))))
    throw new Error(
      'the person does not want code to run on this page, and nothing was stored: do what styles can do, or say that it takes code',
    )
}

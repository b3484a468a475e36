import { withoutTokens } from '../../../../protocol/address_tokens.ts'
import type { AgentPageView } from '../../../../protocol/agent_pages.ts'

const mostLines = 40

interface ChangeDetails {
  /** What the page wanted and did not get. */
  readonly refusals: readonly string[]
  /** After keys it is of interest where the next one goes. After a press it says nothing. */
  readonly hasUsedKeys: boolean
}

/** What a model should notice without comparing two long texts. Empty when nothing is different. */
export function describeChanges(
  before: AgentPageView,
  now: AgentPageView,
  { refusals, hasUsedKeys }: ChangeDetails,
): string {
  const changes: string[] = []
  if (now.url !== before.url) changes.push(`The address is ${withoutTokens(now.url)} now.`)
  else if (now.title !== before.title) changes.push(`The page is called "${now.title}" now.`)
  if (now.dialog) changes.push(`The page asks (${now.dialog.kind}): ${now.dialog.message}`)
  for (const refusal of new Set(refusals))
    changes.push(`The page wanted ${refusal}; that is for the person alone.`)
  if (now.dialog || now.url !== before.url) return changes.join('\n')
  const known = new Set(linesOf(before))
  const lines = linesOf(now)
  const added = lines.filter((line) => !known.has(line))
  const gone = known.difference(new Set(lines)).size
  if (added.length > 0) changes.push('New:', ...added.slice(0, mostLines).map((line) => `  ${line}`))
  if (added.length > mostLines) changes.push(`  and ${added.length - mostLines} more lines`)
  if (gone > 0) changes.push(`${gone} ${gone === 1 ? 'line is' : 'lines are'} gone.`)
  const focused = focusedLine(now)
  if (hasUsedKeys && focused !== focusedLine(before)) changes.push(`The keyboard is on: ${focused}`)
  return changes.join('\n')
}

const focusMark = / focused(?= \[d\d+e\d+\]$)/

function linesOf({ content }: AgentPageView): string[] {
  return content.split('\n').map((line) => line.trim().replace(focusMark, ''))
}

function focusedLine({ content }: AgentPageView): string {
  return (
    content
      .split('\n')
      .find((line) => focusMark.test(line))
      ?.trim() ?? 'nothing'
  )
}

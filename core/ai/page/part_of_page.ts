import { z } from 'zod'
import { withoutTokens } from '../../../protocol/address_tokens.ts'
import type { PageText } from '../../../protocol/window_tools.ts'
import { foreignText } from '../runner/agent_tool.ts'

export const startInput = z
  .int()
  .min(0)
  .default(0)
  .describe('Where in the text to go on reading, for a page that was too long')

const longestPart = 40_000

export function partOfPage({ url, title, text }: PageText, start: number): string {
  const end = start + longestPart
  const rest = text.length > end ? `\n\nThere is more: go on with start=${end}.` : ''
  return foreignText('a page', `${title}\n${withoutTokens(url)}\n\n${text.slice(start, end)}`) + rest
}

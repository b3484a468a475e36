import type { Texts } from '../../../l10n/l10n.ts'
import { describeAgentToolCall } from '../../chat/process/tool_call_display.ts'
import { isAdaptationShown, statusOf, type WebpageAdaptationEntry } from './adaptation_entry.ts'

/** How far it has come, in a few words. */
export function statusLine(entry: WebpageAdaptationEntry, texts: Texts): string {
  const { adaptationWorkbench: words, tabOverview } = texts.browser
  switch (statusOf(entry)) {
    case 'running': {
      const stage = entry.runningStep
        ? describeAgentToolCall(entry.runningStep, texts).title
        : tabOverview.agentStateActing
      return words.running({ stage })
    }
    case 'readyForReview':
      return words.readyForReview
    case 'failed':
      return words.failed
    default:
      return words.title
  }
}

/** Below the name of the site. */
export function pageLine(entry: WebpageAdaptationEntry, texts: Texts): string {
  if (entry.isRunning || entry.error !== undefined) return statusLine(entry, texts)
  const { previewOn, previewOriginal } = texts.browser.adaptationWorkbench
  return isAdaptationShown(entry) ? previewOn : previewOriginal
}

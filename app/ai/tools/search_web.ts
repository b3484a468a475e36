import type { FoundPage } from '../../../protocol/window_tools.ts'
import { runPagePluginCommand } from '../../userscripts/runtime/plugin_commands.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { readUnseenPage } from './unseen_page.ts'

/** Scripts may bring the results when everything else is there. */
const patienceMs = 5000
const pauseMs = 250

/** Engines that had nothing to show where another one had come last from then on. */
const silentOrigins = new Set<string>()

/** One search engine after the other, until one has something to show: some want a consent first, or doubt the visitor. */
export async function searchWeb(
  { searches }: { readonly searches: readonly string[] },
  signal: AbortSignal,
): Promise<readonly FoundPage[]> {
  const failures: unknown[] = []
  const silent: string[] = []
  const isSilent = (url: string) => silentOrigins.has(new URL(url).origin)
  for (const url of searches.toSorted((one, other) => Number(isSilent(one)) - Number(isSilent(other)))) {
    try {
      const found = await readUnseenPage(url, signal, { page: waitForResults })
      if (found.length === 0) silent.push(new URL(url).origin)
      else {
        for (const origin of silent) silentOrigins.add(origin)
        return found
      }
    } catch (error) {
      signal.throwIfAborted()
      failures.push(error)
    }
  }
  if (failures.length === searches.length) throw failures[0]
  return []
}

async function waitForResults(page: VexlanWebViewController): Promise<readonly FoundPage[]> {
  const command = { plugin: 'browser_readability_extractor', command: 'searchResults' }
  for (const endMs = Date.now() + patienceMs; ; ) {
    const result = await runPagePluginCommand(page, command)
    const found = result.ok ? (result.value as readonly FoundPage[]) : []
    if (found.length > 0 || Date.now() > endMs) return found
    await new Promise((resolve) => setTimeout(resolve, pauseMs))
  }
}

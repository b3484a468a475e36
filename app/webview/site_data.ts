import { pageViewCommands } from '../../protocol/page_views.ts'
import { callHost } from '../platform/host_channels.ts'
import { openWebView } from './page_view.ts'

/** Whoever was signed in to a site since then is so no more. Private pages keep what is theirs. */
export async function clearSiteData(sinceMs: number): Promise<void> {
  const page = openWebView({ firstUrl: 'about:blank' })
  try {
    // The engine clears nothing through a view without a page.
    await page.evaluateJavascript('0')
    await page.clearSiteData(sinceMs)
    await callHost(pageViewCommands.forgetKeptSessions, sinceMs)
  } finally {
    page.close()
  }
}

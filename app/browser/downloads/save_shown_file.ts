import type { ShownFile } from '../../../protocol/page_files.ts'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import { callHost } from '../../platform/host_channels.ts'
import { AppLogger } from '../../telemetry/app_logger.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { downloadOffered, tellCreated } from './page_downloads.ts'
import { saveAsPage, saveFrom } from './save_pressed.ts'

/** Saves the picture, recording or text that the tab shows by itself. Answers false for a page. */
export async function saveShownFile(tab: BrowserTabRuntime): Promise<boolean> {
  try {
    const shown = await tab.page?.callEngine(pageViewCommands.takeShownFile, {}, undefined)
    return shown !== undefined && (await save(tab, shown))
  } catch (error) {
    AppLogger.log('debug', 'save_shown_file_failed', { scope: 'Downloads', error })
    tellCreated(undefined)
    return true
  }
}

async function save(tab: BrowserTabRuntime, shown: ShownFile): Promise<boolean> {
  const { request, copy, isRepeatable, isSandboxed } = shown
  const { page, isPrivate } = tab
  if (copy) {
    const named = (await page?.sentNames.complete(request)) ?? request
    await downloadOffered(named, { take: async () => copy }, { pageUrl: request.url, isPrivate })
    await callHost(pageViewCommands.dropFile, copy.file)
  } else if (!isRepeatable) return false
  else if (isSandboxed) await saveFrom(tab, request, 'file')
  else await saveAsPage(tab, request.url)
  return true
}

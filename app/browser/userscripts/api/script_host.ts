/** Serves what installed scripts want of the window: tabs, the clipboard, downloads, entries in their menu. */
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { withoutTurns } from '../../../l10n/writing_direction.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import { onPrivateSessionEnd } from '../../../webview/partitions.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { type DownloadWish, ScriptDownloads } from './script_downloads.ts'
import { ScriptPage, scriptsInTabProvider, type UserScriptMenuCommand } from './script_pages.ts'
import { ScriptTabs } from './script_tabs.ts'

/** The engine has checked who speaks, and that the script may. */
interface Message {
  readonly documentId: string
  readonly scriptId: string
  readonly command: string
  readonly data: unknown
}

interface ServedPage {
  readonly page: ScriptPage
  readonly tabs: ScriptTabs
  readonly downloads: ScriptDownloads
}

const pages = new Map<string, ServedPage>()

addTabPageService((tab) => ({
  onWebViewCreated(view) {
    const end = () => {
      pages.get(tab.id)?.page.end()
      pages.delete(tab.id)
    }
    tab.pageLifetime.addEventListener('abort', end)
    view.onPageMessage('userScript', async (value) => {
      const message = value as Message
      if (message.command === 'Ended') {
        if (pages.get(tab.id)?.page.documentId === message.documentId) end()
        return
      }
      if (pages.get(tab.id)?.page.documentId !== message.documentId) {
        end()
        const page = new ScriptPage(tab, view, message.documentId)
        pages.set(tab.id, { page, tabs: new ScriptTabs(page), downloads: new ScriptDownloads(page) })
      }
      try {
        return await serve(tab, message)
      } catch (error) {
        logWarning('userscript_host_failed', { scope: 'UserScriptHostTransport', error })
        throw error
      }
    })
  },
}))

onPrivateSessionEnd(() => void callHost(pageViewCommands.forgetPrivateScriptValues))

async function serve(tab: BrowserTabRuntime, { scriptId, command, data }: Message): Promise<unknown> {
  const served = pages.get(tab.id)
  if (!served) return undefined
  const { page, tabs, downloads } = served
  switch (command) {
    case 'Ran': {
      const { error, runAt } = data as { error: string | null; runAt: string }
      if (error !== null)
        page.noteFailure({
          scriptId,
          error: withoutTurns(String(error)),
          runAt: runAt === 'documentStart' ? runAt : 'documentEnd',
        })
      return undefined
    }
    case 'TabOpen':
      return tabs.open(scriptId, data as { key: number; url: string; active: boolean })
    case 'TabClose':
      return tabs.close(scriptId, data as number | null)
    case 'TabFocus':
      return tabs.focusOwn()
    case 'SetClipboard':
      return setClipboard(data as { data: unknown; type: string })
    case 'RegisterMenu': {
      const { key, val } = data as { key: unknown; val: Readonly<Record<string, unknown>> }
      // A script can say anything here, and its words are shown.
      page.registerMenu({
        scriptId,
        key: String(key),
        caption: withoutTurns(String(val.text)),
        title: typeof val.title === 'string' ? withoutTurns(val.title) : undefined,
        autoClose: val.autoClose === true,
      })
      return undefined
    }
    case 'UnregisterMenu':
      page.unregisterMenu({ scriptId, key: String((data as { key: unknown }).key) })
      return undefined
    case 'Download':
      return downloads.run(scriptId, data as DownloadWish)
    case 'AbortDownload':
      downloads.abort(scriptId, data as string)
      return undefined
    default:
      throw new Error(`nobody serves ${command}`)
  }
}

async function setClipboard({
  data,
  type,
}: {
  readonly data: unknown
  readonly type: string
}): Promise<void> {
  if (type !== 'text/plain' && type !== 'text')
    throw new Error(
      `Unsupported operation: Clipboard format ${type} is not supported; supported format: text/plain`,
    )
  await navigator.clipboard.writeText(String(data))
}

/** The person has chosen an entry of a script's menu. */
export function runUserScriptMenuCommand(tabId: string, command: UserScriptMenuCommand): void {
  const page = pages.get(tabId)?.page
  if (!page || !findTab(tabId)?.page) throw new StateError('This page no longer has a userscript runtime')
  if (!store.get(scriptsInTabProvider)(tabId).menuCommands.includes(command))
    throw new StateError('This userscript menu is no longer available in the current page')
  page.tell(command.scriptId, 'MenuInvoked', command.key)
}

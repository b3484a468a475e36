import type { AgentPageDialog } from '../../../../protocol/agent_pages.ts'
import { isOnSites } from '../../../../protocol/agent_sites.ts'
import { isPageAddress } from '../../../../protocol/page_address.ts'
import { pageHttp } from '../../../../protocol/page_http.ts'
import { isPdfDownload } from '../../../browser/reader/pdf/arriving_pdfs.ts'
import { tabPageAnswers } from '../../../browser/tabs/page_services.ts'
import { openBehindPage } from '../../../browser/workspace/page_windows.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { isExtensionLink } from '../../../platform/link_checks.ts'
import { type AttendedTab, attendedTab, isLeftBehind } from './attended_tab.ts'

/** Between two looks of an assistant: a page could fill the window with tabs. */
const mostOpened = 5

/**
 * What a page wants while an assistant works in it. Its dialogs are the assistant's. Whatever only a person can give,
 * nobody gives: files, a camera, other programs.
 */
tabPageAnswers.add('agent', (tab) => {
  const refuse = <T>(what: string, answer: T): T | undefined => {
    const attended = attendedTab(tab.id)
    // Pages ask on and on while nobody listens.
    if (attended?.work || !attended?.refusals.includes(what)) attended?.refusals.push(what)
    return attended && answer
  }
  const ask = (dialog: AgentPageDialog) =>
    attendedTab(tab.id)?.ask(dialog) ?? (isLeftBehind(tab) ? Promise.resolve(undefined) : undefined)
  return {
    onWebViewCreated: (page) => attendedTab(tab.id)?.followPage(page),
    onJsAlert: async (_, { message = '' }) => {
      const answering = ask({ kind: 'alert', message })
      if (!answering) return undefined
      await answering
      return { action: 'CONFIRM' }
    },
    onJsConfirm: async (_, { message = '' }) => {
      const answering = ask({ kind: 'confirm', message })
      if (!answering) return undefined
      const answer = await answering
      return { action: answer === undefined ? 'CANCEL' : 'CONFIRM' }
    },
    onJsPrompt: async (_, { message = '' }) => {
      const answering = ask({ kind: 'prompt', message })
      if (!answering) return undefined
      const value = await answering
      return value === undefined ? { action: 'CANCEL' } : { action: 'CONFIRM', value }
    },
    onPermissionRequest: (_, { resources = [] }) => refuse('a permission', { action: 'DENY', resources }),
    onGeolocationPermissionsShowPrompt: (_, origin) =>
      refuse('to know where the person is', { origin, allow: false, retain: false }),
    // Documents are shown in the tab, and saved by nobody.
    onDownloadStartRequest(_, request, { isFromViewer, isOnlyToSave }) {
      if (!isPdfDownload(request) || isFromViewer) return refuse('to save a file', { handled: true })
      if (!isOnlyToSave) return undefined
      return refuse(`to save a document, which can be read at ${request.url}`, { handled: true })
    },
    async onCreateWindow(_, action, manner) {
      const attended = attendedTab(tab.id)
      if (!attended) return undefined
      const { url = 'about:blank' } = action.request
      if (attended.wantedWindows++ >= mostOpened) return false
      if (!attended.work || isExtensionLink(url) || !(await mayGo(attended, url))) return false
      const opened = await openBehindPage(tab, action, manner)
      if (opened) attended.openedTabIds.push(opened.id)
      return opened !== undefined
    },
    async shouldOverrideUrlLoading(_, { request: { url = '' }, isForMainFrame }) {
      const attended = attendedTab(tab.id)
      if (!attended) return undefined
      if (!isPageAddress(url)) return refuse('to open another program', 'CANCEL')
      if (!isForMainFrame || (await mayGo(attended, url))) return undefined
      return refuse(`to go to ${url}, which lies on the person's own machine or network`, 'CANCEL')
    },
  }
})

/** Only the person opens what lies on their machine and its network. */
async function mayGo({ work }: AttendedTab, url: string): Promise<boolean> {
  if (!work || !/^https?:/i.test(url) || isOnSites(url, work.sites)) return true
  return !(await callHost(pageHttp.isLocal, url))
}

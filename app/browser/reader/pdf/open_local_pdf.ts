import { localDocuments } from '../../../../protocol/host_channels.ts'
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { fileUrlOf, pdfViewerUrlOf } from '../../../../protocol/pdf_address.ts'
import { chooseFiles, takeDroppedFiles } from '../../../platform/choose_files.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { fileOpeners } from '../../downloads/file_openers.ts'
import { closeDownloadManager } from '../../downloads/show_download_manager.tsx'
import { submitInFront, submitInNewTab } from '../../omnibox/omnibox.ts'
import { onWindowCommand } from '../../pages/window_keys/window_keys.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { openNewTabFromScreen } from '../../workspace/workspace.ts'

fileOpeners.add('pdf', {
  isSpare: true,
  takes: (path) => /\.pdf$/i.test(path),
  open: async (path) => {
    closeDownloadManager()
    await openNewTabFromScreen(pdfViewerUrlOf(fileUrlOf(path)) ?? '')
  },
})

const take = (elementId: string) => callHost(localDocuments.findChosen, elementId)

onWindowCommand('openFile', async () => {
  await callHost(localDocuments.allowChoice)
  const [url] = (await chooseFiles({ endings: ['pdf'], multiple: false, take })) ?? []
  if (url !== undefined) await submitInFront(url, 'address')
})

const holdsPdf = ({ dataTransfer }: DragEvent) =>
  [...(dataTransfer?.items ?? [])].some(({ kind, type }) => kind === 'file' && type === 'application/pdf')

addEventListener('dragover', (event) => {
  if (holdsPdf(event)) event.preventDefault()
})
addEventListener('drop', async (event) => {
  if (event.defaultPrevented || !event.dataTransfer || !holdsPdf(event)) return
  event.preventDefault()
  await openEach(await takeDroppedFiles(event.dataTransfer.files, take))
})
addTabPageService(() => ({
  onWebViewCreated: (page) => {
    page.onPageMessage('droppedDocuments', async (_, { frameId }) =>
      openEach(await page.callEngine(pageViewCommands.findDropped, { frameId }, [])),
    )
  },
}))

async function openEach(urls: readonly string[]): Promise<void> {
  for (const url of urls) await submitInNewTab(url, 'address')
}

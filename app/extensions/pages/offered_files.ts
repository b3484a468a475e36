import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import { askToDownload, downloadOffered } from '../../browser/downloads/downloads.ts'
import { callHost, serveHost } from '../../platform/host_channels.ts'

/** What a popup or a page of settings gives is asked about like the files of web pages. */
serveHost(extensionRuntime.onFile, async ({ url, saved }) => {
  const request = { url, suggestedFilename: saved.name, contentLength: saved.totalBytes }
  if (await askToDownload(request, { page: {}, wish: 0 }))
    await downloadOffered(request, { take: async () => saved }, { pageUrl: undefined, isPrivate: false })
  else await callHost(pageViewCommands.dropFile, saved.file)
})

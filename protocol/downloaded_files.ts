import { bool, channelMethods, record, text } from './wire/wire.ts'

const method = channelMethods('net.vexlan.browser/intent')
const ofFile = { takes: record('DownloadedFile', { path: text }), gives: bool }

/** What a person does with a file that has been downloaded. The host knows which these are, and takes no others. */
export const downloadedFiles = {
  /** Where files go. */
  folder: method('downloadsFolder', { gives: text }),
  /** In the program that this machine has for it. False when there is none. */
  open: method('openDownloadedFile', ofFile),
  isThere: method('isDownloadedFileThere', ofFile),
  showInFolder: method('showDownloadedFile', ofFile),
}

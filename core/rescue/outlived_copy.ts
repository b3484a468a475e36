import { deleteAgentThread, deleteUserMessage } from '../../protocol/agent_threads.ts'
import { removeBookmark } from '../../protocol/bookmarks.ts'
import { clearEndedDownloads, deleteDownloadRecord } from '../../protocol/downloads.ts'
import { uninstallExtension } from '../../protocol/extensions.ts'
import { clearBrowserData, deleteHistoryEntry, deleteHistoryVisits } from '../../protocol/history.ts'
import { deleteMaterial, deleteNotebook } from '../../protocol/learning/notebooks.ts'
import { removeUserScript } from '../../protocol/userscripts.ts'
import type { Core } from '../runtime/core.ts'
import { forgetCopyOfDamaged } from './rescue_database.ts'

/** What a person deletes may stand in the copy of a damaged database too, from which nothing can be taken out. */
const deletions = [
  clearBrowserData,
  clearEndedDownloads,
  deleteAgentThread,
  deleteDownloadRecord,
  deleteHistoryEntry,
  deleteHistoryVisits,
  deleteMaterial,
  deleteNotebook,
  deleteUserMessage,
  removeBookmark,
  removeUserScript,
  uninstallExtension,
]

/** The copy goes with the first of them. To be called when each has its answer. */
export function forgetCopyWithDeletions(core: Core): void {
  core.answers.before(deletions, () => {
    if (core.open) forgetCopyOfDamaged(core.open.dbPath)
  })
}

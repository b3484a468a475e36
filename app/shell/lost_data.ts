import { confirmLostData, getStorageReport, type LostData } from '../../protocol/lost_data.ts'
import { callCore } from '../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../core_bridge/runtime/native_core_service.ts'
import { showGlassAlert } from '../design/overlays/glass_alert.tsx'
import { pair } from '../l10n/l10n.ts'
import { logError, logWarning } from '../telemetry/app_logger.ts'

const scope = 'LocalStorage'

/** A core that had to save its data from a damaged file says so after its start. */
nativeCoreService.onStarted(() => {
  requestIdleCallback(() => {
    tellLostData().catch((error) => logError('storage_report_failed', error, scope))
  })
})

async function tellLostData(): Promise<void> {
  const { mendedRows, lost, copyPath } = await nativeCoreService.runOperation(getStorageReport.name, () =>
    callCore(getStorageReport),
  )
  if (mendedRows > 0) logWarning(`unreadable_rows_dropped count=${mendedRows}`, { scope })
  if (lost.length === 0) return
  logWarning(`stored_data_lost kinds=${lost}`, { scope })
  await showGlassAlert(() => ({
    title: pair('部分数据已损坏', 'Some Data Was Damaged'),
    message: messageOf(lost, copyPath),
    actions: [{ label: pair('知道了', 'OK'), testId: 'confirm-lost-data' }],
  }))
  await nativeCoreService.runOperation(confirmLostData.name, () => callCore(confirmLostData))
}

function messageOf(lost: readonly LostData[], copyPath: string | undefined): string {
  const names: Readonly<Record<LostData, string>> = {
    tabs: pair('标签页', 'tabs'),
    history: pair('历史记录', 'history'),
    settings: pair('设置', 'settings'),
    bookmarks: pair('书签', 'bookmarks'),
    other: pair('其他数据', 'other data'),
  }
  const list = lost.map((each) => names[each]).join(pair('、', ', '))
  const told = pair(
    `此设备上的数据文件已损坏，能读取的内容都已恢复。以下内容有部分丢失：${list}。`,
    `The file with your data was damaged. Everything that could be read is back. Lost in part: ${list}.`,
  )
  const kept = pair(`损坏的文件保留在：${copyPath}`, ` The damaged file is kept: ${copyPath}`)
  return copyPath === undefined ? told : told + kept
}

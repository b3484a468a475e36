import type { PageReports } from '../../../protocol/page_reports.ts'
import type { ScriptedPage } from './scripted_page.ts'

const editedFrames = new WeakMap<ScriptedPage, Set<string>>()

/** Whether a person has entered something into any frame of the page and not sent it yet. */
export function hasPendingFormEdits(page: ScriptedPage): boolean {
  return (editedFrames.get(page)?.size ?? 0) > 0
}

const workedIn = new WeakSet<ScriptedPage>()

/** Whether its scripts may hold what a person has done there: a new copy of the page would know nothing of it. */
export function isWorkedIn(page: ScriptedPage): boolean {
  return workedIn.has(page)
}

export function followFormEdits(page: ScriptedPage): void {
  const edited = new Set<string>()
  editedFrames.set(page, edited)
  page.onPageMessage('formText', (value, { frameId }) => {
    if ((value as PageReports['formText']).pending) edited.add(frameId)
    else edited.delete(frameId)
  })
  page.onPageMessage('workedIn', () => void workedIn.add(page))
  page.onPageMessage('hasPendingFormEdits', () => edited.size > 0)
}

/** The page shows another document. */
export function forgetFormEdits(page: ScriptedPage): void {
  editedFrames.get(page)?.clear()
  workedIn.delete(page)
}

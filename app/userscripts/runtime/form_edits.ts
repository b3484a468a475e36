import type { PageReports } from '../../../protocol/page_reports.ts'
import type { ScriptedPage } from './scripted_page.ts'

type FormText = PageReports['formText']

/** Frames in which something stands that was not sent yet. */
const editedFrames = new WeakMap<ScriptedPage, Map<string, FormText>>()

/** Whether something was entered into any frame of the page and not sent yet, by the person or for them. */
export function hasPendingFormEdits(page: ScriptedPage): boolean {
  return (editedFrames.get(page)?.size ?? 0) > 0
}

/** Leaves out what assistants have entered. */
export function hasOwnFormEdits(page: ScriptedPage): boolean {
  return [...(editedFrames.get(page)?.values() ?? [])].some(({ isOfAgent }) => !isOfAgent)
}

const workedIn = new WeakSet<ScriptedPage>()

/** Whether its scripts may hold what a person has done there: a new copy of the page would know nothing of it. */
export function isWorkedIn(page: ScriptedPage): boolean {
  return workedIn.has(page)
}

export function followFormEdits(page: ScriptedPage): void {
  const edited = new Map<string, FormText>()
  editedFrames.set(page, edited)
  page.onPageMessage('formText', (value, { frameId }) => {
    const text = value as FormText
    if (text.pending) edited.set(frameId, text)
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

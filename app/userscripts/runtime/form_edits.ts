import type { FormField, FormTextReport } from '../../../protocol/page_reports.ts'
import type { PageFrame } from '../../../protocol/page_world.ts'
import type { ScriptedPage } from './scripted_page.ts'

interface FrameEdits {
  readonly frame: PageFrame
  /** Without passwords; empty when only other things than text were changed. */
  readonly fields: readonly FormField[]
}

const editsByPage = new WeakMap<ScriptedPage, Map<string, FrameEdits>>()

/** What a person has entered into a page and not sent yet, frame by frame. */
export function pendingFormEdits(page: ScriptedPage): readonly FrameEdits[] {
  return [...(editsByPage.get(page)?.values() ?? [])]
}

export function followFormEdits(page: ScriptedPage): void {
  const edits = new Map<string, FrameEdits>()
  editsByPage.set(page, edits)
  page.onPageMessage('formText', (value, frame) => {
    const { pending, fields } = value as FormTextReport
    if (pending) edits.set(frame.frameId, { frame, fields })
    else edits.delete(frame.frameId)
  })
  page.onPageMessage('hasPendingFormEdits', () => edits.size > 0)
}

/** The page shows another document. */
export function forgetFormEdits(page: ScriptedPage): void {
  editsByPage.get(page)?.clear()
}

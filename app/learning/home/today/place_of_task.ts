import type { DailyTask } from '../../../../protocol/learning/service.ts'
import type { SectionPlace } from '../../study_pages.tsx'

/** Where the person goes on with a task of the day. */
export function placeOfTask(notebookId: string, { sectionId, action }: DailyTask): SectionPlace {
  return {
    notebookId,
    sectionId,
    ...(action.tag !== 'study' && { windowIndex: action.windowIndex }),
    ...(action.tag === 'review' && { blockId: action.blockId }),
  }
}

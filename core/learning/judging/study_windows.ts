import type { ActivityBlock, SectionFollowup } from '../../../protocol/learning/blocks.ts'
import { refuseContent } from '../store/notebooks.ts'
import { blocksOfSection, type SectionContent, windowsOf, windowWith } from './blocks_of_card.ts'
import { type ConceptStudyState, followupWith, isFollowupBegun, openTriggers } from './study_state.ts'

export interface SectionStreamWindow {
  readonly index: number
  readonly count: number
  readonly items: readonly ActivityBlock[]
  /** From 0 to 1. Each window counts the same, however many cards it has. */
  readonly progress: number
  /** Those with cards that nobody has answered yet. */
  readonly openWindows: readonly number[]
  readonly cardsToReview: readonly { readonly windowIndex: number; readonly blockId: string }[]
  /** Answers that ask for a follow-up that nobody has begun. */
  readonly pendingFollowups: readonly Pick<SectionFollowup, 'triggerBlockId' | 'triggerSubmissionId'>[]
}

/** Without an index, the one that the person has come to. */
export function sectionWindow(
  section: SectionContent,
  state: ConceptStudyState,
  index = windowToGoOn(section, state),
): SectionStreamWindow {
  const windows = windowsOf(section)
  const answered = new Set([...state.completedBlocks, ...state.blocksNeedingReview])
  const isOpen = (window: readonly ActivityBlock[]) => window.some(({ id }) => !answered.has(id))
  const missed = cardsToReview(section, state)
  return {
    index,
    count: windows.length,
    items: windows[index] ?? refuseContent('窗口超出范围'),
    progress: windows.reduce((sum, window) => sum + shareDone(window, state), 0) / windows.length,
    openWindows: windows.flatMap((window, at) => (isOpen(window) ? [at] : [])),
    cardsToReview: missed.map((id) => placeOf(section, id)),
    pendingFollowups: openTriggers(state)
      .filter(({ submission }) => !isFollowupBegun(state, submission.submissionId))
      .map(({ blockId, submission }) => ({
        triggerBlockId: blockId,
        triggerSubmissionId: submission.submissionId,
      })),
  }
}

/** Behind a window that is done comes the next one that isn't, and after the last what was left out before. */
export function windowToGoOn(section: SectionContent, state: ConceptStudyState): number {
  const windows = windowsOf(section)
  const open = windows.flatMap((window, at) => (window.every(({ id }) => isSettled(state, id)) ? [] : [at]))
  return open.find((at) => at >= state.windowCursor) ?? open[0] ?? windows.length - 1
}

/** In the order of the section. Where only a follow-up was wrong, its card settles it. */
export function cardsToReview(section: SectionContent, state: ConceptStudyState): readonly string[] {
  const cardBehind = (blockId: string): string => {
    const followup = followupWith(state, blockId)
    return followup ? cardBehind(followup.triggerBlockId) : blockId
  }
  const missed = new Set(state.blocksNeedingReview.map(cardBehind))
  return blocksOfSection(section).flatMap(({ id }) => (missed.has(id) ? [id] : []))
}

/** Right once, and not wrong since. */
export function isSettled(
  { completedBlocks, blocksNeedingReview }: ConceptStudyState,
  blockId: string,
): boolean {
  return completedBlocks.includes(blockId) && !blocksNeedingReview.includes(blockId)
}

function shareDone(window: readonly ActivityBlock[], { completedBlocks }: ConceptStudyState): number {
  return window.filter(({ id }) => completedBlocks.includes(id)).length / window.length
}

/** Where a card of a section is found. */
export function placeOf(section: SectionContent, blockId: string) {
  return { windowIndex: windowWith(section, blockId) ?? 0, blockId }
}

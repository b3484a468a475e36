/** Plain data, which is stored: JSON has `null` for an empty gap. */
export interface ClozeDraft {
  /** The word in each gap, by its place in the bank. */
  readonly slots: readonly (number | null)[]
  /** The gap that was pressed last. */
  readonly activeSlot: number | null
  /** How many words were taken out again. */
  readonly revisions: number
}

/** Where the next word goes. */
export function slotToFill({ slots, activeSlot }: ClozeDraft): number | undefined {
  if (activeSlot !== null && slots[activeSlot] === null) return activeSlot
  const first = slots.indexOf(null)
  return first === -1 ? undefined : first
}

export function filledSlot(draft: ClozeDraft, slot: number, token: number): ClozeDraft {
  return { ...draft, slots: draft.slots.with(slot, token), activeSlot: null }
}

/** Takes the word out, if there is one, and waits for another. */
export function clearedSlot({ slots, revisions }: ClozeDraft, slot: number): ClozeDraft {
  const wasFilled = slots[slot] !== null
  return { slots: slots.with(slot, null), activeSlot: slot, revisions: revisions + (wasFilled ? 1 : 0) }
}

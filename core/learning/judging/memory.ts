/** How well one point of a section is remembered. */
export interface TagGroupMemory {
  /** How long the memory lasts, in days. */
  readonly strength: number
  readonly reviewCount: number
  readonly lastReviewedAtMs: number
  readonly dueAtMs: number
}

const minuteMs = 60_000
const minutesInDay = 1440
const dayMs = minutesInDay * minuteMs

/** When something was done that now lies ahead. What it has set for later would come back that much too late, or never. */
export function wasClockAhead(doneAtMs: number, nowMs: number): boolean {
  return doneAtMs > nowMs + dayMs
}

export function newMemory(nowMs: number): TagGroupMemory {
  return { strength: 1, reviewCount: 0, lastReviewedAtMs: nowMs, dueAtMs: nowMs + dayMs }
}

/**
 * What was right comes back later each time, and much later where the person was sure. Before it is due, nothing has
 * faded that somebody could have kept: all answers of one sitting are one review.
 */
export function strengthened(memory: TagGroupMemory, isCertain: boolean, nowMs: number): TagGroupMemory {
  const { reviewCount, dueAtMs, lastReviewedAtMs } = memory
  if (reviewCount > 0 && nowMs < dueAtMs && !wasClockAhead(lastReviewedAtMs, nowMs)) return memory
  const strength = memory.strength * (isCertain ? 1.8 : 1.15)
  const waitMinutes = Math.round(strength * (isCertain ? minutesInDay : 180))
  return {
    strength,
    reviewCount: memory.reviewCount + 1,
    lastReviewedAtMs: nowMs,
    dueAtMs: nowMs + waitMinutes * minuteMs,
  }
}

export function weakened(memory: TagGroupMemory, nowMs: number): TagGroupMemory {
  return {
    strength: Math.max(0.1, memory.strength * 0.45),
    reviewCount: memory.reviewCount + 1,
    lastReviewedAtMs: nowMs,
    dueAtMs: nowMs - 1000,
  }
}

/**
 * None before the first review. By the power forgetting curve of FSRS-4.5 it is recalled with 90 % at that time, or with
 * more: nothing fades before it is due.
 */
export function dueSinceMs({ reviewCount, dueAtMs }: TagGroupMemory): number | undefined {
  return reviewCount === 0 ? undefined : dueAtMs
}

/** How well one point of a section is remembered. */
export interface TagGroupMemory {
  /** In days. */
  readonly strength: number
  readonly reviewCount: number
  readonly lastReviewedAtMs: number
  readonly dueAtMs: number
}

const minuteMs = 60_000
const minutesInDay = 1440
const dayMs = minutesInDay * minuteMs
const leastRetrievability = 0.7

export function newMemory(nowMs: number): TagGroupMemory {
  return { strength: 1, reviewCount: 0, lastReviewedAtMs: nowMs, dueAtMs: nowMs + dayMs }
}

/** What was right comes back later each time, and much later where the person was sure. */
export function strengthened(memory: TagGroupMemory, isCertain: boolean, nowMs: number): TagGroupMemory {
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

/** How likely it is to be recalled now, from 1 down: the power forgetting curve of FSRS-4.5. */
export function retrievability({ lastReviewedAtMs, strength }: TagGroupMemory, nowMs: number): number {
  const minutes = Math.max(0, Math.floor((nowMs - lastReviewedAtMs) / minuteMs))
  return (1 + ((19 / 81) * minutes) / (strength * minutesInDay)) ** -0.5
}

export function isDue(memory: TagGroupMemory, nowMs: number): boolean {
  if (memory.reviewCount === 0) return false
  return memory.dueAtMs <= nowMs || retrievability(memory, nowMs) < leastRetrievability
}

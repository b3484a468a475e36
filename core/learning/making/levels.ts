export interface FoundConcept {
  readonly id: string
  readonly title: string
  readonly summary: string
  /** Numbers of passages. */
  readonly sources: readonly number[]
  /** Where in the material it stands: a level doesn't reach from one chapter into the next. */
  readonly chapter: string
  /** Ids of what has to be known before. */
  readonly buildsOn: readonly string[]
}

export interface Level {
  readonly concepts: readonly FoundConcept[]
  /** Ids from earlier levels. */
  readonly revisited: readonly string[]
}

const conceptsInLevel = 3
const mostRevisited = 3

/** In the order of the material, but nothing before what it builds on. Where things build on each other, the order decides. */
export function inOrder(concepts: readonly FoundConcept[]): FoundConcept[] {
  const byId = new Map(concepts.map((concept) => [concept.id, concept]))
  const ordered = new Set<FoundConcept>()
  const begun = new Set<FoundConcept>()
  for (const first of concepts) {
    const waiting = [first]
    for (let next = waiting.at(-1); next; next = waiting.at(-1)) {
      begun.add(next)
      const before = next.buildsOn.flatMap((id) => byId.get(id) ?? []).find((each) => !begun.has(each))
      if (before) waiting.push(before)
      else ordered.add(waiting.pop() as FoundConcept)
    }
  }
  return [...ordered]
}

export function levelsOf(concepts: readonly FoundConcept[]): Level[] {
  const levels: FoundConcept[][] = []
  for (const concept of inOrder(concepts)) {
    const level = levels.at(-1)
    if (level && level.length < conceptsInLevel && level[0]?.chapter === concept.chapter) level.push(concept)
    else levels.push([concept])
  }
  const later = new Set(concepts.map(({ id }) => id))
  return levels.map((level) => {
    const own = new Set(level.map(({ id }) => id))
    const needed = new Set(level.flatMap(({ buildsOn }) => buildsOn))
    const revisited = [...needed].filter((id) => !later.has(id)).slice(0, mostRevisited)
    for (const id of own) later.delete(id)
    return { concepts: level, revisited }
  })
}

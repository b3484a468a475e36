import type { CurriculumTrack, CurriculumUnit } from '../../../protocol/learning/service.ts'

/** One track on the map. Tracks may have the same title, so their place tells them apart. */
export interface MapSection {
  readonly place: number
  readonly track: CurriculumTrack
  /** None where one track was chosen: then everybody knows whose units these are. */
  readonly hasHeader: boolean
  readonly masteredCount: number
  readonly units: readonly CurriculumUnit[]
}

interface MapFilter {
  /** All tracks without it. */
  readonly place?: number | undefined
  readonly query: string
  readonly expanded: ReadonlySet<number>
}

/** What the map lists. A search looks into closed tracks too. */
export function sectionsOfMap(
  curriculum: readonly CurriculumTrack[],
  { place: chosen, query, expanded }: MapFilter,
): MapSection[] {
  const matches = ({ title, goal = '' }: CurriculumUnit) => title.includes(query) || goal.includes(query)
  return curriculum.flatMap((track, place) => {
    if (chosen !== undefined && chosen !== place) return []
    const isOpen = chosen !== undefined || query !== '' || expanded.has(place)
    const masteredCount = track.units.filter(({ progress }) => progress === 'mastered').length
    const units = isOpen ? track.units.filter(matches) : []
    return { place, track, hasHeader: chosen === undefined, masteredCount, units }
  })
}

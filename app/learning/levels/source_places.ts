import type { LearningPassage } from '../../../protocol/learning/materials.ts'

/** Where in a material something stands: all that is there, from the same page and below the same headings. */
export interface SourcePlace extends Pick<LearningPassage, 'number' | 'materialName' | 'headings' | 'page'> {
  readonly text: string
}

export function sourcePlaces(passages: readonly LearningPassage[]): readonly SourcePlace[] {
  const places: SourcePlace[] = []
  for (const { number, materialName, headings, page, text } of passages) {
    const last = places.at(-1)
    const place = { number, materialName, headings, page }
    if (last && isSame(last, place)) places[places.length - 1] = { ...last, text: `${last.text}\n\n${text}` }
    else places.push({ ...place, text })
  }
  return places
}

type Place = Omit<SourcePlace, 'number' | 'text'>

function isSame(one: Place, other: Place): boolean {
  return nameOf(one) === nameOf(other)
}

function nameOf({ materialName, headings, page }: Place): string {
  return JSON.stringify([materialName, page, headings])
}

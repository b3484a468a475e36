import type { ConceptCard } from '../../../protocol/learning/concept_card.ts'

/** Where a card of a section is found, by its number from 1. */
export function windowOfBlock(sectionId: string, { windowSizes }: ConceptCard, number: number) {
  let last = 0
  const windowIndex = windowSizes.findIndex((size) => {
    last += size
    return number <= last
  })
  return { windowIndex, blockId: `${sectionId}/${number}` }
}

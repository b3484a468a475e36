import type { SectionSource } from '../../../../protocol/learning/service.ts'

/** What tells it from the others in a few words: a heading, or a page of a file. */
export function sourceName({ kind, label, materialName }: SectionSource): string {
  const [place = ''] = label.split(' · ')
  const isPageOfFile = kind !== 'documentSection' && label !== materialName && label.endsWith(materialName)
  return isPageOfFile ? `${place} · ${materialName}` : place
}

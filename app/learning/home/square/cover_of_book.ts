import type { SquareBook } from '../../../../protocol/learning/service.ts'

export function coverOfBook({ slug, title, authorLabel, disciplineLabel, version }: SquareBook) {
  return { coverKey: slug, title, subtitle: authorLabel, discipline: disciplineLabel, edition: version }
}

/** Stands for a notebook that has no picture. */
export function monogramLetterOf(title: string): string {
  const [letter] = title.trim().replace(/^The\s+/, '')
  return letter?.toUpperCase() ?? '?'
}

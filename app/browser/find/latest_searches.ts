import { onPrivateSessionEnd } from '../../webview/partitions.ts'

interface LatestSearch {
  readonly text: string
  /** As it was before somebody began to delete it. */
  readonly whole: string
}

/** Of ordinary and of private tabs. Never stored: what somebody looks for is nobody's business after a restart. */
const latest = new Map<boolean, LatestSearch>()
onPrivateSessionEnd(() => latest.delete(true))

export function latestSearch(isPrivate: boolean): string | undefined {
  return latest.get(isPrivate)?.text
}

interface SearchStep {
  /** What it takes the place of while somebody types. */
  readonly before?: string | undefined
  readonly isPrivate: boolean
}

/** Who empties a field letter by letter has not looked for its first one. */
export function noteSearch(text: string, { before = '', isPrivate }: SearchStep): void {
  const known = latest.get(isPrivate)
  const isShortened = known?.text === before && before.startsWith(text)
  const whole = isShortened ? known.whole : text || before
  if (whole !== '') latest.set(isPrivate, { text: text || whole, whole })
}

import type { Label } from './labels.ts'

/** Where words of a page stand. */
export type Words = Text | Label

interface Written {
  readonly original: string
  readonly ours: string
  readonly atMs: number
}

let written = new WeakMap<Words, Written>()
/** Also what the page has taken out since: it may come back. */
let nodes: WeakRef<Words>[] = []
const contests = new WeakMap<Words, number>()
const mostContests = 3
const contestMs = 50

/** What the page itself says there. */
export function originalOf(node: Words): string {
  const known = written.get(node)
  return known?.ours === node.data ? known.original : node.data
}

export function isOurs(node: Words): boolean {
  return written.get(node)?.ours === node.data
}

/** Some pages put their words back whenever these change, and would do so for ever. */
export function noteContest(node: Words): void {
  const known = written.get(node)
  if (known?.original === node.data && performance.now() - known.atMs < contestMs)
    contests.set(node, (contests.get(node) ?? 0) + 1)
}

export function isContested(node: Words): boolean {
  return (contests.get(node) ?? 0) >= mostContests
}

export function write(node: Words, text: string): void {
  if (node.data === text) return
  if (!written.has(node)) nodes.push(new WeakRef(node))
  written.set(node, { original: originalOf(node), ours: text, atMs: performance.now() })
  node.data = text
}

/** What the page has changed since stays. */
export function showOriginals(): void {
  forEachWritten((node, { original, ours }) => {
    if (node.data === ours) node.data = original
  })
}

/** Once more what was written before. Answers whether there was anything. */
export function showTranslations(): boolean {
  forEachWritten((node, { original, ours }) => {
    if (node.data === original) node.data = ours
  })
  return nodes.length > 0
}

/** They were in another language. */
export function forgetTranslations(): void {
  written = new WeakMap()
  nodes = []
}

function forEachWritten(change: (node: Words, written: Written) => void): void {
  nodes = nodes.filter((reference) => {
    const node = reference.deref()
    const known = node && written.get(node)
    if (known) change(node, known)
    return known !== undefined
  })
}

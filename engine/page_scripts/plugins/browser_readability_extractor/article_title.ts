/** What a page says of its own name. */
export interface NamesOfPage {
  /** Mostly with the site's name. */
  readonly documentTitle: string
  readonly headings: readonly string[]
  /** For those who show a link to it. */
  readonly previewTitle?: string
  readonly siteName?: string
}

/**
 * The site's name stands before or after the title, with any sign between them, which may as well belong to the title.
 * What the page repeats as its heading is the title, and so that heading is.
 */
export function articleTitle({
  documentTitle,
  headings,
  previewTitle = '',
  siteName = '',
}: NamesOfPage): string {
  const title = (documentTitle || previewTitle).slice(0, longest)
  const isTitle = (text: string) => lettersOf(text) !== lettersOf(siteName)
  const parts = partsOf(title).filter(isTitle).map(pairsOf)
  const repeated = headings.slice(0, mostHeadings).filter((heading) => {
    if (heading.length > longest) return false
    const pairs = pairsOf(heading)
    return isTitle(heading) && parts.some((part) => likeness(part, pairs) >= alikeFrom)
  })
  // The site and its sections have shorter names, and what leads into the article a longer one.
  const whole = pairsOf(title)
  const likenessOf = (heading: string) => likeness(whole, pairsOf(heading))
  const [heading] = repeated.toSorted((one, other) => likenessOf(other) - likenessOf(one))
  return heading ?? withoutSite(previewTitle || title, siteName)
}

/** Every piece of the title is held against every heading: no page may make that long work. */
const longest = 500
const mostHeadings = 50
const mostSigns = 12

/** Some titles are cut short, or count on where the heading doesn't. */
const alikeFrom = 0.6

const separators = /\s*[-‐-―_|｜·•»›«‹/\\:：~]+\s*/gu

/** Everything that may be the title: any number of neighbouring pieces. */
function partsOf(title: string): string[] {
  const signs = [...title.matchAll(separators)].slice(0, mostSigns)
  const starts = [0, ...signs.map((sign) => sign.index + sign[0].length)]
  const ends = [...signs.map(({ index }) => index), title.length]
  return starts.flatMap((start, at) => ends.slice(at).map((end) => title.slice(start, end)))
}

function withoutSite(title: string, siteName: string): string {
  const isSite = (text: string) => lettersOf(text) === lettersOf(siteName)
  const signs = [...title.matchAll(separators)]
  const before = signs.find(({ index }) => isSite(title.slice(0, index)))
  if (before) return title.slice(before.index + before[0].length)
  const after = signs.find((sign) => isSite(title.slice(sign.index + sign[0].length)))
  return after ? title.slice(0, after.index) : title
}

export function lettersOf(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}

/** Neighbouring letters: what words are made of, in languages with spaces and without. */
function pairsOf(text: string): ReadonlySet<string> {
  const letters = ` ${lettersOf(text)} `
  return new Set(Array.from({ length: letters.length - 1 }, (_, at) => letters.slice(at, at + 2)))
}

/** From 0 to 1. */
function likeness(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  return (2 * one.intersection(other).size) / (one.size + other.size)
}

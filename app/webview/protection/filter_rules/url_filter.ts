/** Letters, digits and these belong to words; everything else, and the end, separates them. */
const isInWord = (code: number) =>
  (code >= 97 && code <= 122) ||
  (code >= 65 && code <= 90) ||
  (code >= 48 && code <= 57) ||
  code === 95 ||
  code === 45 ||
  code === 46 ||
  code === 37

/**
 * `||example.com^*banner|`: `*` stands for anything, `^` for a separator, `|` for the beginning or the end, `||` for the
 * beginning of a domain. In one pass, however many asterisks an extension writes.
 */
export function readUrlFilter(filter: string): (url: string) => boolean {
  const isDomain = filter.startsWith('||')
  const isBeginning = !isDomain && filter.startsWith('|')
  const isEnd = filter.length > 1 && filter.endsWith('|')
  const body = filter.slice(isDomain ? 2 : isBeginning ? 1 : 0, isEnd ? -1 : undefined)
  const parts = body.split('*')
  const first = parts[0] as string
  const rest = parts.slice(1)

  const goesOn = (url: string, begin: number): boolean => {
    let place = begin
    for (const [index, part] of rest.entries()) {
      const isLast = isEnd && index === rest.length - 1
      place = isLast ? findAtEnd(url, part, place) : find(url, part, place)
      if (place < 0) return false
    }
    return rest.length > 0 || !isEnd || place === url.length
  }
  const beginsAt = (url: string, begin: number): boolean => {
    const end = endOf(url, first, begin)
    return end >= 0 && goesOn(url, end)
  }

  if (isDomain) return (url) => domainPlaces(url).some((place) => beginsAt(url, place))
  if (isBeginning) return (url) => beginsAt(url, 0)
  if (rest.length === 0 && isEnd) return (url) => findAtEnd(url, first, 0) >= 0
  return (url) => {
    const end = find(url, first, 0)
    return end >= 0 && goesOn(url, end)
  }
}

/** Where the part ends that begins there, or -1. */
function endOf(url: string, part: string, begin: number): number {
  let place = begin
  for (let index = 0; index < part.length; index++) {
    const code = part.charCodeAt(index)
    if (code !== 94) {
      if (url.charCodeAt(place) !== code) return -1
    } else if (place === url.length) continue
    else if (isInWord(url.charCodeAt(place))) return -1
    place++
  }
  return place
}

function find(url: string, part: string, from: number): number {
  if (part === '') return from
  const [literal = ''] = part.split('^', 1)
  if (literal === part) {
    const found = url.indexOf(part, from)
    return found < 0 ? -1 : found + part.length
  }
  for (let place = from; place <= url.length; place++) {
    place = url.indexOf(literal, place)
    if (place < 0) return -1
    const end = endOf(url, part, place)
    if (end >= 0) return end
  }
  return -1
}

function findAtEnd(url: string, part: string, from: number): number {
  for (let place = Math.max(from, url.length - part.length); place <= url.length; place++)
    if (endOf(url, part, place) === url.length) return url.length
  return -1
}

/** Where the host and each domain around it begin. */
function domainPlaces(url: string): readonly number[] {
  const begin = url.indexOf('://') + 3
  const end = url.slice(begin).search(/[/?#]/)
  const host = end < 0 ? url.slice(begin) : url.slice(begin, begin + end)
  const places = [begin + host.lastIndexOf('@') + 1]
  for (let dot = host.indexOf('.', host.lastIndexOf('@') + 1); dot >= 0; dot = host.indexOf('.', dot + 1))
    places.push(begin + dot + 1)
  return places
}

/** A version of the browser, written as `1.4.0-beta.2+57`. */
export interface ReleaseVersion {
  readonly major: number
  readonly minor: number
  readonly patch: number
  readonly preRelease: readonly Identifier[]
  readonly build: readonly Identifier[]
}

type Identifier = number | string

const identifiers = '[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*'
const syntax = new RegExp(`^(\\d+)\\.(\\d+)\\.(\\d+)(?:-(${identifiers}))?(?:\\+(${identifiers}))?$`)

export class ReleaseFormatError extends Error {}

export function parseReleaseVersion(text: string): ReleaseVersion {
  const [found, major, minor, patch, preRelease, build] = syntax.exec(text) ?? []
  if (found === undefined) throw new ReleaseFormatError(`Could not parse "${text}".`)
  return {
    major: Number(major),
    minor: Number(minor),
    patch: Number(patch),
    preRelease: splitIdentifiers(preRelease),
    build: splitIdentifiers(build),
  }
}

/** None for what is no version. */
export function tryParseReleaseVersion(text: string | null | undefined): ReleaseVersion | undefined {
  return syntax.test(text ?? '') ? parseReleaseVersion(text as string) : undefined
}

export function splitIdentifiers(text = ''): readonly Identifier[] {
  if (text === '') return []
  return text.split('.').map((part) => {
    const number = /^-?\d+$/.test(part) ? Number(part) : Number.NaN
    return Number.isSafeInteger(number) ? number : part
  })
}

/** As it is stored and compared. */
export function releaseVersionText({ major, minor, patch, preRelease, build }: ReleaseVersion): string {
  const before = preRelease.length > 0 ? `-${preRelease.join('.')}` : ''
  const after = build.length > 0 ? `+${build.join('.')}` : ''
  return `${major}.${minor}.${patch}${before}${after}`
}

/** For people: 1.0.0+1251 reads 1.0.12.51. */
export function releaseVersionDisplayText({ major, minor, patch, build }: ReleaseVersion): string {
  if (build.length === 0) return `${major}.${minor}.${patch}`
  const joined = build.join('.')
  const shown = /^\d{3,}$/.test(joined) ? joined.replace(/\B(?=(\d\d)+$)/g, '.') : joined
  return [major, minor, ...(patch === 0 ? [] : [patch]), shown].join('.')
}

/** Below zero when `a` is older. A build makes a version newer than the same one without. */
export function compareReleaseVersions(a: ReleaseVersion, b: ReleaseVersion): number {
  return (
    a.major - b.major ||
    a.minor - b.minor ||
    a.patch - b.patch ||
    // What comes before a release is older than the release.
    Number(a.preRelease.length === 0) - Number(b.preRelease.length === 0) ||
    compareIdentifiers(a.preRelease, b.preRelease) ||
    compareIdentifiers(a.build, b.build)
  )
}

export function isNewer(a: ReleaseVersion, b: ReleaseVersion): boolean {
  return compareReleaseVersions(a, b) > 0
}

export function isSameVersion(a: ReleaseVersion, b: ReleaseVersion): boolean {
  return compareReleaseVersions(a, b) === 0
}

function compareIdentifiers(a: readonly Identifier[], b: readonly Identifier[]): number {
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const [left, right] = [a[at], b[at]]
    if (left === right) continue
    if (left === undefined || right === undefined) return left === undefined ? -1 : 1
    if (typeof left === 'number' && typeof right === 'number') return left - right
    if (typeof left !== typeof right) return typeof left === 'number' ? -1 : 1
    return left < right ? -1 : 1
  }
  return 0
}

import {
  compareReleaseVersions,
  isSameVersion,
  parseReleaseVersion,
  ReleaseFormatError,
  type ReleaseVersion,
} from './release_version.ts'

const iconNames = ['sync', 'chat', 'scripts', 'reading', 'browser', 'settings', 'downloads'] as const
export type ReleaseNoteIcon = (typeof iconNames)[number]

export interface ReleaseNoteSection {
  readonly title: string
  readonly paragraphs: readonly string[]
  readonly icon?: ReleaseNoteIcon | undefined
}

export interface ReleaseNotesContent {
  /** May be empty. */
  readonly summary: string
  readonly sections: readonly ReleaseNoteSection[]
}

export interface ReleaseNoteEntry {
  readonly version: ReleaseVersion
  /** By language; English is always there. */
  readonly notes: ReadonlyMap<string, ReleaseNotesContent>
}

export function parseReleaseNotesJson(text: string): readonly ReleaseNoteEntry[] {
  return readReleaseNotes(JSON.parse(text))
}

/** The newest first. One mistake rejects all of it: half a list would hide a release. */
export function readReleaseNotes(value: unknown): readonly ReleaseNoteEntry[] {
  const entries = asArray(value)
    .map(readEntry)
    .sort((a, b) => compareReleaseVersions(b.version, a.version))
  const isTwice = entries.some(({ version }, at) => {
    const next = entries[at + 1]
    return next !== undefined && isSameVersion(version, next.version)
  })
  if (isTwice) throw new ReleaseFormatError('Duplicate release-note version')
  return entries
}

function readEntry(value: unknown): ReleaseNoteEntry {
  const { version, notes } = asObject(value)
  const contents = Object.entries(asObject(notes)).map(
    ([code, content]) => [code, readContent(content)] as const,
  )
  const byLanguage = new Map(contents)
  if (!byLanguage.has('en')) throw new ReleaseFormatError('Release notes require English content')
  return { version: parseReleaseVersion(asText(version)), notes: byLanguage }
}

function readContent(value: unknown): ReleaseNotesContent {
  if (Array.isArray(value)) return { summary: '', sections: readLines(value) }
  const { summary, sections } = asObject(value)
  const read = asArray(sections).map(readSection)
  if (read.length === 0) throw new ReleaseFormatError('Release notes require sections')
  return { summary: asText(summary), sections: read }
}

/** The older form: each text is a title with its paragraphs in the lines below. */
function readLines(texts: readonly unknown[]): readonly ReleaseNoteSection[] {
  if (texts.length === 0 || texts.some((text) => typeof text !== 'string' || isBlank(text)))
    throw new ReleaseFormatError('Release notes require nonempty content')
  return (texts as readonly string[]).map((text) => {
    const [title = '', ...lines] = text.split('\n')
    return { title, paragraphs: lines.filter((line) => !isBlank(line)) }
  })
}

function readSection(value: unknown): ReleaseNoteSection {
  const { title: givenTitle, paragraphs: givenParagraphs, icon } = asObject(value)
  const title = asText(givenTitle)
  const paragraphs = asArray(givenParagraphs).map(asText)
  if (isBlank(title) || paragraphs.some(isBlank))
    throw new ReleaseFormatError('Release-note sections require title and paragraphs')
  const name = icon === undefined ? undefined : asText(icon)
  return { title, paragraphs, icon: iconNames.find((known) => known === name) }
}

function isBlank(text: string): boolean {
  return text.trim() === ''
}

function asText(value: unknown): string {
  if (typeof value !== 'string') throw new TypeError(`not a text: ${JSON.stringify(value)}`)
  return value
}

function asArray(value: unknown): readonly unknown[] {
  if (!Array.isArray(value)) throw new TypeError(`not a list: ${JSON.stringify(value)}`)
  return value
}

function asObject(value: unknown): Readonly<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null || Array.isArray(value))
    throw new TypeError(`not an object: ${JSON.stringify(value)}`)
  return value as Record<string, unknown>
}

import { buildInfoHeader, buildInfoPackages } from '../../../protocol/build_info.ts'

export interface PackageEntry {
  readonly name: string
  readonly version?: string | undefined
  readonly source?: string | undefined
}

/** What the version page shows and copies, one fact a line. Those marked with @ have a name in every language. */
export function writeVersionText(report: ReadonlyMap<string, string>, details: string): string {
  const facts = [...report].map(([key, value]) => `@${key}: ${value.replaceAll('\n', ' | ')}`)
  return [...facts, details].join('\n')
}

export function readVersionText(text: string) {
  const fields = new Map<string, string>()
  const packages: PackageEntry[] = []
  for (const line of text.split('\n').map((each) => each.trim())) {
    if (line === '' || line === buildInfoHeader || line === buildInfoPackages) continue
    const colon = line.indexOf(':')
    if (line.startsWith('- ')) packages.push(readPackage(line.slice(2)))
    else if (colon >= 0) fields.set(line.slice(0, colon).trim(), line.slice(colon + 1).trim())
  }
  return { fields, packages }
}

function readPackage(line: string): PackageEntry {
  const [name = '', version, source] = line.split(' | ')
  return { name, version, source: source?.replace('source ', '').slice(0, 8) }
}

/** For the clipboard: with the names that the page shows. */
export function nameFields(text: string, labelOf: (key: string) => string): string {
  return text.replace(/^@(\w+):/gm, (_, key: string) => `${labelOf(key)}:`)
}

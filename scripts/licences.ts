import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface LockedPackage {
  readonly version?: string
  readonly license?: string
  readonly dev?: boolean
  readonly devOptional?: boolean
}

interface Licence {
  readonly name: string
  readonly version: string
  readonly licence: string
  readonly text: string
}

/** Not a package, but shipped: the lists behind tracker protection and Safe Browsing. */
const lists: readonly Licence[] = [
  {
    name: 'EasyPrivacy, EasyList',
    version: 'October 2025',
    licence: 'CC-BY-SA-3.0',
    text: 'By the authors of EasyList, https://easylist.to/\n\nhttps://creativecommons.org/licenses/by-sa/3.0/legalcode',
  },
  {
    name: 'URLhaus',
    version: 'March 2026',
    licence: 'CC0-1.0',
    text: 'https://urlhaus.abuse.ch/\n\nhttps://creativecommons.org/publicdomain/zero/1.0/legalcode',
  },
]

/** Writes down under which licences everything stands that the browser runs on, with their texts. */
export function writeLicences(project: string, file: string): void {
  const lock = JSON.parse(readFileSync(join(project, 'package-lock.json'), 'utf8')) as {
    packages: Record<string, LockedPackage>
  }
  const shipped = Object.entries(lock.packages).flatMap(
    ([path, { version = '', license = '', dev, devOptional }]) => {
      const name = path.split('node_modules/').at(-1)
      // Some are for other systems, and only there.
      if (!name || dev || devOptional || !existsSync(join(project, path))) return []
      return [{ name, version, licence: license, text: readLicence(join(project, path)) }]
    },
  )
  // Some packages only name it. This one has the same words for all.
  const apache = shipped.find(({ licence, text }) => licence === 'Apache-2.0' && text !== '')?.text ?? ''
  const whole = shipped.map((each) => {
    const common = each.licence === 'Apache-2.0' ? apache : `https://spdx.org/licenses/${each.licence}.html`
    return { ...each, text: each.text || common }
  })
  const unique = new Map([...whole, ...lists].map((each) => [`${each.name} ${each.version}`, each]))
  const sorted = [...unique.values()].sort((a, b) => a.name.localeCompare(b.name))
  writeFileSync(file, JSON.stringify(sorted))
}

function readLicence(folder: string): string {
  // What a package has taken from others lies in folders of its own.
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (path) =>
      !path.includes('node_modules') && /^([^/\\]+[/\\])?(licen[cs]e|copying|notice)[^/\\]*$/i.test(path),
  )
  return names.map((name) => readFileSync(join(folder, name), 'utf8').trim()).join('\n\n')
}

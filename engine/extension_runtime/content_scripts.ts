import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { extensionFilesDomain } from '../../protocol/filter_rules.ts'
import { readMatchPattern, type TestAddress } from '../../protocol/match_patterns.ts'

/** Scripts and styles for pages, as a manifest declares them or `chrome.scripting` registers them. */
export interface DeclaredScripts {
  readonly matches?: readonly string[]
  readonly exclude_matches?: readonly string[]
  readonly include_globs?: readonly string[]
  readonly exclude_globs?: readonly string[]
  readonly js?: readonly string[]
  readonly css?: readonly string[]
  readonly all_frames?: boolean
  readonly match_about_blank?: boolean
  readonly match_origin_as_fallback?: boolean
  readonly run_at?: string
  readonly world?: string
}

export type Moment = 'start' | 'end' | 'idle'

/** What one extension does in one document. Files are named, and run in their order. */
export interface FramePlan {
  readonly extension: RunningExtension
  readonly styles: readonly string[]
  readonly scripts: Readonly<Record<Moment, readonly string[]>>
  /** In the page's own world. */
  readonly pageScripts: Readonly<Record<Moment, readonly string[]>>
}

export interface FrameAddress {
  readonly url: string
  readonly isTop: boolean
  readonly isPrivate: boolean
  /** It is empty or made by a script, and `url` is that of the site to which it belongs. */
  readonly lacksAddress?: 'blank' | 'made' | undefined
}

interface Rule {
  readonly isFor: (frame: FrameAddress, url: URL) => boolean
  readonly declared: DeclaredScripts
}

/** Where `chrome.scripting` keeps what it has registered. */
export const registeredKept = 'contentScripts'

/** Which scripts belong into which document. */
export class ContentScripts {
  readonly #running: () => Promise<ReadonlyMap<string, RunningExtension>>
  readonly #rules = new WeakMap<object, readonly Rule[]>()

  constructor(running: () => Promise<ReadonlyMap<string, RunningExtension>>) {
    this.#running = running
  }

  async plansFor(frame: FrameAddress): Promise<readonly FramePlan[]> {
    const url = URL.parse(frame.url)
    if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return []
    // The extensions' own pages are none of the web.
    if (url.hostname.endsWith(`.${extensionFilesDomain}`)) return []
    return [...(await this.#running()).values()].flatMap((extension) => {
      if (frame.isPrivate && !extension.isAllowedInPrivate) return []
      const met = this.#rulesOf(extension).filter(({ isFor }) => isFor(frame, url))
      return met.length === 0 ? [] : [toPlan(extension, met)]
    })
  }

  #rulesOf({ manifest, kept }: RunningExtension): readonly Rule[] {
    return [...this.#read(manifest.content_scripts), ...this.#read(kept[registeredKept])]
  }

  /** Patterns are read once. */
  #read(list: unknown): readonly Rule[] {
    if (!Array.isArray(list)) return []
    const rules = this.#rules.get(list) ?? (list as DeclaredScripts[]).map(toRule)
    this.#rules.set(list, rules)
    return rules
  }
}

function toPlan(extension: RunningExtension, rules: readonly Rule[]): FramePlan {
  const files = (world: 'MAIN' | 'ISOLATED') => {
    const scripts: Record<Moment, string[]> = { start: [], end: [], idle: [] }
    for (const { declared } of rules)
      if ((declared.world ?? 'ISOLATED') === world)
        scripts[momentOf(declared.run_at)].push(...(declared.js ?? []))
    return scripts
  }
  const styles = rules.flatMap(({ declared }) => declared.css ?? [])
  return { extension, styles, scripts: files('ISOLATED'), pageScripts: files('MAIN') }
}

function momentOf(runAt = 'document_idle'): Moment {
  if (runAt === 'document_start') return 'start'
  return runAt === 'document_end' ? 'end' : 'idle'
}

function toRule(declared: DeclaredScripts): Rule {
  const included = patternsIn(declared.matches)
  const excluded = patternsIn(declared.exclude_matches)
  const { include_globs: wanted = [], exclude_globs: unwanted = [], all_frames: isForAll = false } = declared
  const { match_about_blank: isForBlank, match_origin_as_fallback: isForSite } = declared
  const isFor = ({ isTop, lacksAddress }: FrameAddress, url: URL) =>
    (isTop || isForAll) &&
    (!lacksAddress || isForSite === true || (isForBlank === true && lacksAddress === 'blank')) &&
    included.some((test) => test(url)) &&
    !excluded.some((test) => test(url)) &&
    (wanted.length === 0 || wanted.some((glob) => meetsGlob(url.href, glob))) &&
    !unwanted.some((glob) => meetsGlob(url.href, glob))
  return { declared, isFor }
}

export function patternsIn(patterns: readonly string[] = []): readonly TestAddress[] {
  return patterns.flatMap((pattern) => {
    try {
      return [readMatchPattern(pattern)]
    } catch {
      // Such as `file:///*`: no page that we show meets it.
      return []
    }
  })
}

/** `*` stands for any letters, `?` for one. */
export function meetsGlob(text: string, glob: string): boolean {
  let place = 0
  let inGlob = 0
  let star = -1
  let starPlace = 0
  while (place < text.length) {
    if (glob[inGlob] === '*') {
      star = inGlob++
      starPlace = place
    } else if (glob[inGlob] === '?' || glob[inGlob] === text[place]) {
      inGlob++
      place++
    } else if (star >= 0) {
      inGlob = star + 1
      place = ++starPlace
    } else return false
  }
  return /^\**$/.test(glob.slice(inGlob))
}

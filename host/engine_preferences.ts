import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { extensionKeyPreferences } from './reserved_keys/key_extension.ts'

type Sizes = Readonly<Record<string, Readonly<Record<string, unknown>>>>

interface EnginePreferences {
  readonly profile?: {
    readonly cookie_controls_mode?: number
    readonly content_settings?: { readonly exceptions?: Readonly<Record<string, object>> }
  }
  readonly extensions?: { readonly commands?: Readonly<Record<string, object>> }
  readonly translate?: object
  readonly spellcheck?: object
  readonly alternate_error_pages?: object
  readonly storage_partitions?: object
  readonly partition?: { readonly per_host_zoom_levels?: Sizes }
}

const blockNothing = 0
const allow = 1
const block = 2

interface OwnWindow {
  readonly windowOrigin: string
  readonly hasOwnFrame: boolean
}

/** What the engine has to know before it starts. `hasOwnFrame`: see the engine's start. */
export function prepareEnginePreferences(
  engineFolder: string,
  { windowOrigin, hasOwnFrame }: OwnWindow,
): void {
  const file = join(engineFolder, 'Default', 'Preferences')
  const before = read(file)
  if (!before) return
  const { profile, extensions, translate, spellcheck, alternate_error_pages, partition, storage_partitions } =
    before
  const after: EnginePreferences = {
    ...before,
    // Some builds of Chromium block third-party cookies by themselves, and then nobody can let them through any more.
    // Our own setting decides instead, for each page view.
    profile: {
      ...profile,
      cookie_controls_mode: blockNothing,
      content_settings: ofOwnWindow(profile?.content_settings, { windowOrigin, hasOwnFrame }),
    },
    extensions: { ...extensions, commands: { ...extensions?.commands, ...extensionKeyPreferences } },
    // It would take our window for a page and offer to translate that.
    translate: { ...translate, enabled: false },
    // With the first text field it would fetch a dictionary from its maker. Who has chosen one keeps it.
    spellcheck: { dictionaries: [], dictionary: '', ...spellcheck },
    // While a page waits for its certificate to be accepted, it would ask its maker whether the network wants a sign-in.
    alternate_error_pages: { ...alternate_error_pages, enabled: false },
    // Where our window was uninstalled, it would wait for ever for the deletion of what sites have stored.
    storage_partitions: { ...storage_partitions, should_garbage_collect: false },
    ...(partition?.per_host_zoom_levels && {
      partition: {
        ...partition,
        per_host_zoom_levels: withoutHost(partition.per_host_zoom_levels, new URL(windowOrigin).host),
      },
    }),
  }
  if (!isDeepStrictEqual(before, after)) writeFileSync(file, JSON.stringify(after), { mode: 0o600 })
}

type ContentSettings = NonNullable<EnginePreferences['profile']>['content_settings']

function ofOwnWindow(settings: ContentSettings, { windowOrigin, hasOwnFrame }: OwnWindow): ContentSettings {
  const { exceptions } = settings ?? {}
  const decide = (name: string, setting: number) => ({
    [name]: { ...exceptions?.[name], [`${windowOrigin},*`]: { setting } },
  })
  return {
    ...settings,
    exceptions: {
      ...exceptions,
      // The engine draws no title bar over a window that may manage windows.
      ...decide('window_placement', hasOwnFrame ? allow : block),
      // Pages may ask for their place only if the window may know it. Granted over the protocol, as the others are, the
      // engine would never begin to look for it.
      ...decide('geolocation', allow),
    },
  }
}

/** Pages have sizes of their own; our window, once enlarged, would stay so for good. */
function withoutHost(sizes: Sizes, host: string): Sizes {
  const others = Object.entries(sizes).map(([part, { [host]: _, ...others }]) => [part, others])
  return Object.fromEntries(others)
}

/** Nothing when they can't be read: Chromium then has its own way of mending them. */
function read(file: string): EnginePreferences | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as EnginePreferences
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? {} : undefined
  }
}

type Manifest = Readonly<Record<string, unknown>>

/** For places that this browser hasn't, or keeps for itself. What is for a side panel opens in a tab. */
const missingHere = [
  'chrome_url_overrides.newtab',
  'chrome_url_overrides.history',
  'chrome_url_overrides.bookmarks',
  'chrome_settings_overrides',
  'devtools_page',
  'omnibox',
] as const

/** With any of them an extension does something here, whatever else it lacks. */
const working = [
  'action',
  'background',
  'content_scripts',
  'declarative_net_request',
  'options_page',
  'options_ui',
]

/** What an extension brings and nobody will see, by its names in the manifest. */
export function missingPartsOf(manifest: Manifest): readonly string[] {
  return missingHere.filter((path) => {
    const [name = '', inner] = path.split('.')
    const part = manifest[name] as Manifest | undefined | null
    return inner === undefined ? part != null : part?.[inner] !== undefined
  })
}

export function hasWorkingPart(manifest: Manifest): boolean {
  return working.some((name) => manifest[name] !== undefined)
}

import { atomWithRefresh } from 'jotai/utils'
import {
  type BrowserSiteSettings,
  BrowserSiteSettingsChange,
  getBrowserSiteSettings,
  updateBrowserSiteSettings,
} from '../../../protocol/preferences.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import { type OperationResult, runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { isWebScheme } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'
import { runPreferencesOperation } from '../../settings/preferences/preferences_operation.ts'
import { onPrivateSessionEnd } from '../../webview/partitions.ts'

/** A site as the person sees it from a tab. What is decided in a private one is never stored. */
export interface SeenSite {
  readonly origin: string
  readonly isPrivate: boolean
}

/** What a site's settings are kept under; none for pages that are no web site. */
export function siteOriginOf(url: string): string | undefined {
  const parsed = URL.parse(url.trim())
  return parsed && isWebScheme(parsed.protocol.slice(0, -1)) ? parsed.origin : undefined
}

/** A site that nobody has decided anything about. */
export function defaultSiteSettings(origin: string): BrowserSiteSettings {
  return { origin, camera: 'ask', microphone: 'ask', location: 'ask' }
}

const loaded = new Map<string, BrowserSiteSettings>()
/** How often any site was changed: an answer from before the last change must not be kept. */
let changeCount = 0
// The core starts anew after its data were cleared.
nativeCoreService.onStarted(() => loaded.clear())

/** What was decided in private tabs, over what is stored. */
const privateDecisions = new Map<string, Partial<BrowserSiteSettings>>()

async function loadStored(origin: string): Promise<OperationResult<BrowserSiteSettings>> {
  const known = loaded.get(origin)
  if (known) return { outcome: 'success', value: known }
  const countBefore = changeCount
  const result = await runRepositoryAction('browserSiteSettings.load', () =>
    runPreferencesOperation(getBrowserSiteSettings, { origin }),
  )
  if (result.outcome === 'success' && changeCount === countBefore) loaded.set(origin, result.value)
  return result
}

export const browserSiteSettingsRepository = {
  async load({ origin, isPrivate }: SeenSite): Promise<OperationResult<BrowserSiteSettings>> {
    const stored = await loadStored(origin)
    if (!isPrivate || stored.outcome !== 'success') return stored
    return { outcome: 'success', value: { ...stored.value, ...privateDecisions.get(origin) } }
  },

  async update(
    { origin, isPrivate }: SeenSite,
    change: BrowserSiteSettingsChange,
  ): Promise<OperationResult<void>> {
    if (isPrivate) {
      const decision = { [change.tag]: change.tag === 'desktop' ? change.enabled : change.permission }
      privateDecisions.set(origin, { ...privateDecisions.get(origin), ...decision })
      return { outcome: 'success', value: undefined }
    }
    loaded.delete(origin)
    changeCount++
    return runRepositoryAction('browserSiteSettings.update', () =>
      runPreferencesOperation(updateBrowserSiteSettings, { origin, change }),
    )
  },
}

const providers = new Map<string, ReturnType<typeof createProvider>>()
const privateProviders: typeof providers = new Map()
onPrivateSessionEnd(() => {
  privateDecisions.clear()
  privateProviders.clear()
})

/** A site's settings for screens. A failed load is an error of the provider. */
export function browserSiteSettingsProvider(site: SeenSite): ReturnType<typeof createProvider> {
  const known = site.isPrivate ? privateProviders : providers
  return known.getOrInsertComputed(site.origin, () => createProvider(site))
}

function createProvider(site: SeenSite) {
  return atomWithRefresh(async () => {
    const result = await browserSiteSettingsRepository.load(site)
    if (result.outcome === 'failure') throw result.error
    return result.outcome === 'success' ? result.value : defaultSiteSettings(site.origin)
  })
}

/** Changes a site's settings and tells the screens that show them. */
export async function changeSiteSettings(
  site: SeenSite,
  change: BrowserSiteSettingsChange,
): Promise<OperationResult<void>> {
  const result = await browserSiteSettingsRepository.update(site, change)
  if (result.outcome === 'success') showAgain(site.origin)
  return result
}

/** Another device has changed some of them. */
export function readSiteSettingsAgain(): void {
  loaded.clear()
  changeCount++
  for (const origin of new Set([...providers.keys(), ...privateProviders.keys()])) showAgain(origin)
}

/** Private tabs show what is stored too, where nothing else was decided there. */
function showAgain(origin: string): void {
  for (const known of [providers, privateProviders]) {
    const provider = known.get(origin)
    if (provider) store.set(provider)
  }
}

/** A site keeps its own choice only while it differs from what the page would be anyway. */
export function desktopSiteChange(chosen: boolean, isDesktopByDefault: boolean): BrowserSiteSettingsChange {
  const { desktop } = BrowserSiteSettingsChange.of
  return chosen === isDesktopByDefault ? desktop({}) : desktop({ enabled: chosen })
}

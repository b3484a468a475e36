import {
  type VexlanWebViewSettings,
  type WebViewSettingName,
  webViewSettings,
} from '../../../protocol/web_view/web_view.ts'
import { store } from '../../platform/store.ts'
import { themeModeProvider } from '../../platform/theme_mode.ts'
import { type PreferenceKey, preferenceStore } from '../../settings/preferences/preference_store.ts'
import { effectiveUserAgentMode, needsWideViewPort, userAgentForMode } from '../user_agent/user_agent.ts'

const chosenByPerson = {
  allowsAirPlayForMediaPlayback: 'webviewAllowsAirplayForMediaPlayback',
  allowsBackForwardNavigationGestures: 'webviewAllowsBackForwardNavigationGestures',
  allowsInlineMediaPlayback: 'webviewAllowsInlineMediaPlayback',
  allowsLinkPreview: 'webviewAllowsLinkPreview',
  allowsPictureInPictureMediaPlayback: 'webviewAllowsPictureInPictureMediaPlayback',
  blockNetworkImage: 'webviewBlockNetworkImage',
  blockNetworkLoads: 'webviewBlockNetworkLoads',
  domStorageEnabled: 'webviewDomStorageEnabled',
  forceDarkAccess: 'webviewForceDarkAccess',
  geolocationEnabled: 'webviewGeolocationEnabled',
  isFraudulentWebsiteWarningEnabled: 'webviewIsFraudulentWebsiteWarningEnabled',
  javaScriptEnabled: 'webviewJsEnabled',
  loadsImagesAutomatically: 'webviewLoadsImagesAutomatically',
  mediaPlaybackRequiresUserGesture: 'webviewMediaPlaybackRequiresUserGesture',
  pinchSmooth: 'webviewPinchSmooth',
  safeBrowsingEnabled: 'webviewSafeBrowsingEnabled',
  thirdPartyCookiesEnabled: 'webviewThirdPartyCookiesEnabled',
} as const satisfies { readonly [N in WebViewSettingName]?: PreferenceKey }

/** Those whose changes `settingsChosenByPerson` brings. */
export const webViewPreferences: readonly PreferenceKey[] = Object.values(chosenByPerson)

const darkModes = { system: undefined, light: false, dark: true } as const

export function settingsChosenByPerson(): VexlanWebViewSettings {
  const chosen = Object.entries(chosenByPerson).map(([name, key]) => [name, preferenceStore.read(key)])
  return { ...Object.fromEntries(chosen), darkMode: darkModes[store.get(themeModeProvider)] }
}

/** The same for every tab. Mixed content is left to the engine, which upgrades or refuses it. */
const fixedChoices = {
  disableDefaultErrorPage: true,
  ignoresViewportScaleLimits: true,
  isFindInteractionEnabled: true,
  javaScriptCanOpenWindowsAutomatically: true,
  overScrollMode: 'ALWAYS',
  /** Frames hold web pages or what the page itself made; inside a local file the engine lets `file:` through. */
  regexToCancelSubFramesLoading: '^(?!(?:https?|about|data|blob):).+',
  supportMultipleWindows: true,
  upgradeKnownHostsToHTTPS: false,
  useHybridComposition: false,
  useOnDownloadStart: true,
  useShouldOverrideUrlLoading: true,
} as const satisfies VexlanWebViewSettings

/** What a new page view starts with. */
export function resolvedWebViewSettings(): VexlanWebViewSettings {
  const mode = effectiveUserAgentMode()
  return webViewSettings({
    ...settingsChosenByPerson(),
    ...fixedChoices,
    userAgent: userAgentForMode(mode),
    preferredContentMode: mode === 'desktop' ? 'DESKTOP' : 'MOBILE',
    useWideViewPort: needsWideViewPort(),
  })
}

import { storedPreferences } from '../../../protocol/preferences.ts'
import { cloudSyncEntry } from './cloud_sync_preference.ts'
import { inCore, inFile, type PreferenceEntry } from './preference_entry.ts'
import { asItIs, fractionText, memberOf, optionalText, switchText } from './preference_formats.ts'
import { privacyReportFormat } from './privacy_report_history.ts'
import { readerFormat } from './reader_preference.ts'
import { startPageFormat } from './start_page_preference.ts'

const stored = storedPreferences

/** Every browser-wide preference, under the key by which the rest of the program knows it. */
export const preferenceTable = {
  glassStyle: inFile('glassStyle', memberOf({ liquid: 'liquid', classic: 'classic' }, 'classic')),
  glassQuality: inFile(
    'glassQuality',
    memberOf({ standard: 'standard', premium: 'premium', minimal: 'minimal' }, 'standard'),
  ),
  glassTransparency: inFile('glassTransparency', fractionText(0.5)),
  'conversation-web-search-v1': inCore(stored.conversationWebSearch, asItIs(true)),
  'conversation-web-search-mode': inCore(stored.conversationWebSearchMode, optionalText),
  'browser-ai-enabled': inFile('browser-ai-enabled', switchText(true)),
  userAgent: inCore(
    stored.userAgent,
    memberOf({ desktop: 'desktop', mobile: 'mobile', compatible: 'compatible' }, 'mobile'),
  ),
  /** How many background tabs stay loaded. */
  warmTabCount: inCore(stored.warmTabCount, memberOf({ disabled: 0, one: 1, two: 2, three: 3 }, 'one')),
  reduceMotion: inCore(stored.reduceMotion, asItIs(false)),
  hapticsEnabled: inCore(stored.hapticsEnabled, asItIs(true)),
  hapticsIntensity: inCore(
    stored.hapticsIntensity,
    memberOf({ light: 'light', medium: 'medium', heavy: 'heavy' }, 'medium'),
  ),
  layoutMode: inCore(
    stored.layoutMode,
    memberOf(
      { automatic: 'automatic', forceMobile: 'force_mobile', forceDesktop: 'force_desktop' },
      'automatic',
    ),
  ),
  startPage: inCore(stored.startPage, startPageFormat),
  privacyReportHistory: inFile('privacyReportHistory', privacyReportFormat),
  reader: inCore(stored.reader, readerFormat),
  cloudSync: cloudSyncEntry,
  backgroundAudioAllowed: inFile('backgroundAudioAllowed', switchText(false)),
  webviewJsEnabled: inCore(stored.webviewJsEnabled, asItIs(true)),
  webviewPullToRefreshEnabled: inCore(stored.webviewPullToRefreshEnabled, asItIs(false)),
  webviewAllowsBackForwardNavigationGestures: inCore(
    stored.webviewAllowsBackForwardNavigationGestures,
    asItIs(true),
  ),
  webviewAllowsLinkPreview: inCore(stored.webviewAllowsLinkPreview, asItIs(true)),
  webviewAllowsInlineMediaPlayback: inCore(stored.webviewAllowsInlineMediaPlayback, asItIs(false)),
  webviewAllowsPictureInPictureMediaPlayback: inCore(
    stored.webviewAllowsPictureInPictureMediaPlayback,
    asItIs(true),
  ),
  webviewAllowsAirplayForMediaPlayback: inCore(stored.webviewAllowsAirplayForMediaPlayback, asItIs(true)),
  webviewMediaPlaybackRequiresUserGesture: inCore(
    stored.webviewMediaPlaybackRequiresUserGesture,
    asItIs(true),
  ),
  webviewIsFraudulentWebsiteWarningEnabled: inCore(
    stored.webviewIsFraudulentWebsiteWarningEnabled,
    asItIs(true),
  ),
  webviewBlockNetworkImage: inCore(stored.webviewBlockNetworkImage, asItIs(false)),
  webviewBlockNetworkLoads: inCore(stored.webviewBlockNetworkLoads, asItIs(false)),
  webviewSafeBrowsingEnabled: inCore(stored.webviewSafeBrowsingEnabled, asItIs(true)),
  webviewTrackingProtectionEnabled: inFile('webviewTrackingProtectionEnabled', switchText(true)),
  webviewGeolocationEnabled: inCore(stored.webviewGeolocationEnabled, asItIs(true)),
  webviewThirdPartyCookiesEnabled: inCore(stored.webviewThirdPartyCookiesEnabled, asItIs(true)),
  webviewDomStorageEnabled: inCore(stored.webviewDomStorageEnabled, asItIs(true)),
  webviewLoadsImagesAutomatically: inCore(stored.webviewLoadsImagesAutomatically, asItIs(true)),
  webviewForceDarkAccess: inCore(stored.webviewForceDarkAccess, asItIs(false)),
  webviewPinchSmooth: inCore(stored.webviewPinchSmooth, asItIs(false)),
  /** Names joined by commas. */
  webviewDataDetectorTypes: inCore(stored.webviewDataDetectorTypes, asItIs('NONE')),
} as const satisfies Record<string, PreferenceEntry<unknown>>

export type PreferenceKey = keyof typeof preferenceTable
export type PreferenceValue<K extends PreferenceKey> =
  (typeof preferenceTable)[K] extends PreferenceEntry<infer T> ? T : never

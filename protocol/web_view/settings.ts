/*
 * Holds the options of a page view in one table and derives the rest from it. A row gives an
 * option's wire type, its default and the engine effect it drives; the option names, the settings
 * record and its static type all come from those rows, so an option is added by adding a row.
 * `webViewSettings` fills a partial choice up with the defaults, and `changedEffects` compares two
 * sets of settings and tells which effects have to be applied again. Neither function keeps state
 * or changes its arguments.
 */
import {
  bool,
  bytes,
  float64,
  int64,
  list,
  optional,
  printedRecord,
  type Type,
  text,
  type ValueOf,
} from '../wire/wire.ts'
import { ContentBlocker } from './content_blockers.ts'
import {
  ActionModeMenuItem,
  CacheMode,
  ContentInsetAdjustmentBehavior,
  DataDetectorType,
  DecelerationRate,
  FontHintingStyle,
  FontSubpixelLayout,
  ForceDark,
  ForceDarkStrategy,
  LayoutAlgorithm,
  MixedContentMode,
  OverScrollMode,
  PdfToolbarItem,
  PreferredContentMode,
  ReferrerPolicy,
  RendererPriority,
  SandboxToken,
  ScrollBarStyle,
  SelectionGranularity,
  VerticalScrollbarPosition,
  WebViewLayoutMode,
} from './settings_choices.ts'
import { WebUri } from './url_request.ts'

/** A colour as style sheets write it. */
const CssColor: Type<string> = { ...text, name: 'CSS colour' }

/**
 * All four sides are required: an inset at the top alone is written with zeros for the rest, as in
 * `{ left: 0, top: 12, right: 0, bottom: 0 }`.
 */
export const EdgeInsets = printedRecord('EdgeInsets', {
  left: float64,
  top: float64,
  right: float64,
  bottom: float64,
})
export type EdgeInsets = ValueOf<typeof EdgeInsets>

/**
 * The option using this record may be absent as a whole, but once given it must state each side.
 */
export const ObscuredContentFillEdges = printedRecord('ObscuredContentFillEdges', {
  bottom: bool,
  left: bool,
  right: bool,
  top: bool,
})
export type ObscuredContentFillEdges = ValueOf<typeof ObscuredContentFillEdges>

/**
 * Reached from outside through the table alone. A policy that names a priority must also state
 * `waivedWhenNotVisible`, while the priority itself may be left open.
 */
const RendererPriorityPolicy = printedRecord('RendererPriorityPolicy', {
  rendererRequestedPriority: optional(RendererPriority),
  waivedWhenNotVisible: bool,
})

/**
 * Both fields may be left out, so an empty record is a legal value, distinct from the option being
 * undefined.
 */
const WebViewAssetLoader = printedRecord('WebViewAssetLoader', {
  domain: optional(text),
  httpAllowed: optional(bool),
})

/** What the engine does for a setting. Settings that share an effect are applied together. */
export type WebViewSettingEffect =
  | 'autoplay'
  | 'background'
  | 'colorScheme'
  | 'downloads'
  | 'forcedDark'
  | 'geolocation'
  | 'harmfulSites'
  | 'metrics'
  | 'navigationDecisions'
  | 'newWindows'
  | 'partition'
  | 'scripts'
  | 'subFrames'
  | 'thirdPartyCookies'
  | 'userAgent'

/**
 * One row of the table. `T` ties the default to the wire type, so a default of the wrong type is a
 * compile error.
 */
interface WebViewSetting<T> {
  readonly type: Type<T>
  /**
   * Undefined where the table sets no default. `webViewSettings` still writes the key then, with
   * undefined as its value.
   */
  readonly default: T | undefined
  /**
   * Undefined where a change has nothing to apply; `changedEffects` passes over such rows.
   */
  readonly effect: WebViewSettingEffect | undefined
}

/**
 * `NoInfer` makes `T` come from `type` alone, so the default is checked against the type and takes
 * no part in choosing it: `setting(CacheMode, 'LOAD_DEFAULT')` compiles because `CacheMode` lists
 * that string. The arguments are positional, so a row with an effect but no default has to pass
 * `undefined` between them, as `darkMode` does.
 */
function setting<T>(type: Type<T>, value?: NoInfer<T>, effect?: WebViewSettingEffect): WebViewSetting<T> {
  return { type, default: value, effect }
}

/** Every option of a page view. Those without an effect are carried and do nothing in this engine. */
export const webViewSettingsTable = {
  accessibilityIgnoresInvertColors: setting(bool, false),
  algorithmicDarkeningAllowed: setting(bool, false),
  allowBackgroundAudioPlaying: setting(bool, false),
  allowContentAccess: setting(bool, true),
  allowFileAccess: setting(bool, true),
  allowFileAccessFromFileURLs: setting(bool, false),
  allowModalDialogs: setting(bool, false),
  allowTopNavigationToDataUrls: setting(bool, false),
  allowUniversalAccessFromFileURLs: setting(bool, false),
  allowingReadAccessTo: setting(WebUri),
  allowsAirPlayForMediaPlayback: setting(bool, true),
  allowsBackForwardNavigationGestures: setting(bool, true),
  allowsInlineMediaPlayback: setting(bool, false),
  allowsLinkPreview: setting(bool, true),
  allowsPictureInPictureMediaPlayback: setting(bool, true),
  alpha: setting(float64),
  alwaysBounceHorizontal: setting(bool, false),
  alwaysBounceVertical: setting(bool, false),
  appCachePath: setting(text),
  applePayAPIEnabled: setting(bool, false),
  applicationNameForUserAgent: setting(text, ''),
  automaticallyAdjustsScrollIndicatorInsets: setting(bool, false),
  backForwardCacheSize: setting(int64),
  backForwardCacheTimeToLive: setting(int64),
  blockNetworkImage: setting(bool, false),
  blockNetworkLoads: setting(bool, false),
  browserAcceleratorKeysEnabled: setting(bool, true),
  builtInZoomControls: setting(bool, true),
  cacheEnabled: setting(bool, true),
  cacheMode: setting(CacheMode, 'LOAD_DEFAULT'),
  clearCache: setting(bool, false),
  clearSessionCache: setting(bool, false),
  contentBlockers: setting(list(ContentBlocker), []),
  contentInsetAdjustmentBehavior: setting(ContentInsetAdjustmentBehavior, 'NEVER'),
  corsAllowlist: setting(list(text)),
  cursiveFontFamily: setting(text, 'cursive'),
  cursorBlinkTime: setting(int64),
  /** What pages with a look for each are asked for; absent, the system decides. */
  darkMode: setting(bool, undefined, 'colorScheme'),
  dataDetectorTypes: setting(list(DataDetectorType), ['NONE']),
  databaseEnabled: setting(bool, true),
  decelerationRate: setting(DecelerationRate, 'NORMAL'),
  defaultFixedFontSize: setting(int64, 16),
  defaultFontSize: setting(int64, 16),
  defaultTextEncodingName: setting(text, 'UTF-8'),
  defaultVideoPoster: setting(bytes),
  disableAnimations: setting(bool),
  disableContextMenu: setting(bool, false),
  disableDefaultErrorPage: setting(bool, false),
  disableHorizontalScroll: setting(bool, false),
  disableInputAccessoryView: setting(bool, false),
  disableLongPressContextMenuOnLinks: setting(bool, false),
  disableVerticalScroll: setting(bool, false),
  disableWebSecurity: setting(bool, false),
  disabledActionModeMenuItems: setting(ActionModeMenuItem),
  disallowOverScroll: setting(bool, false),
  displayZoomControls: setting(bool, false),
  domStorageEnabled: setting(bool, true),
  doubleClickDistance: setting(int64),
  doubleClickTime: setting(int64),
  dragThreshold: setting(int64),
  drawCompositingIndicators: setting(bool, false),
  enable2DCanvasAcceleration: setting(bool, false),
  enableCaretBrowsing: setting(bool, false),
  enableEncryptedMedia: setting(bool, true),
  enableJavaScriptMarkup: setting(bool, true),
  enableMedia: setting(bool, true),
  enableMediaCapabilities: setting(bool, true),
  enableMockCaptureDevices: setting(bool, false),
  enableNativeEmbedMode: setting(bool, false),
  enablePageCache: setting(bool, true),
  enableResizableTextAreas: setting(bool, true),
  enableSmoothScrolling: setting(bool, true),
  enableSpatialNavigation: setting(bool, false),
  enableTabsToLinks: setting(bool, true),
  enableViewportScale: setting(bool, false),
  enableWebRTC: setting(bool, true),
  enableWriteConsoleMessagesToStdout: setting(bool, false),
  enterpriseAuthenticationAppLinkPolicyEnabled: setting(bool, true),
  fantasyFontFamily: setting(text, 'fantasy'),
  fixedFontFamily: setting(text, 'monospace'),
  fontAntialias: setting(bool),
  fontDPI: setting(float64),
  fontHintingStyle: setting(FontHintingStyle),
  fontSubpixelLayout: setting(FontSubpixelLayout),
  forceDark: setting(ForceDark),
  forceDarkAccess: setting(bool, false, 'forcedDark'),
  forceDarkStrategy: setting(ForceDarkStrategy),
  generalAutofillEnabled: setting(bool, true),
  geolocationEnabled: setting(bool, true, 'geolocation'),
  handleAcceleratorKeyPressed: setting(bool, false),
  hardwareAcceleration: setting(bool, true),
  hiddenPdfToolbarItems: setting(PdfToolbarItem, 'NONE'),
  horizontalScrollBarEnabled: setting(bool, true),
  horizontalScrollbarThumbColor: setting(CssColor),
  horizontalScrollbarTrackColor: setting(CssColor),
  iframeAllow: setting(text),
  iframeAllowFullscreen: setting(bool),
  iframeAriaHidden: setting(text),
  iframeCsp: setting(text),
  iframeName: setting(text),
  iframeReferrerPolicy: setting(ReferrerPolicy),
  iframeRole: setting(text),
  iframeSandbox: setting(list(SandboxToken)),
  ignoresViewportScaleLimits: setting(bool, false),
  incognito: setting(bool, false, 'partition'),
  initialScale: setting(int64, 0),
  interceptOnlyAsyncAjaxRequests: setting(bool, true),
  isDirectionalLockEnabled: setting(bool, false),
  isElementFullscreenEnabled: setting(bool, true),
  isFindInteractionEnabled: setting(bool, false),
  isFraudulentWebsiteWarningEnabled: setting(bool, true),
  isInspectable: setting(bool, false),
  isPagingEnabled: setting(bool, false),
  isSiteSpecificQuirksModeEnabled: setting(bool, true),
  isTextInteractionEnabled: setting(bool, true),
  isUserInteractionEnabled: setting(bool, true),
  itpEnabled: setting(bool, false),
  javaScriptBridgeEnabled: setting(bool, true),
  javaScriptBridgeForMainFrameOnly: setting(bool),
  javaScriptBridgeOriginAllowList: setting(list(text)),
  javaScriptCanAccessClipboard: setting(bool, false),
  javaScriptCanOpenWindowsAutomatically: setting(bool, false, 'newWindows'),
  javaScriptEnabled: setting(bool, true, 'scripts'),
  javaScriptHandlersForMainFrameOnly: setting(bool),
  javaScriptHandlersOriginAllowList: setting(list(text)),
  keyRepeatDelay: setting(int64),
  keyRepeatInterval: setting(int64),
  layoutAlgorithm: setting(LayoutAlgorithm),
  layoutMode: setting(WebViewLayoutMode, 'NONE'),
  limitsNavigationsToAppBoundDomains: setting(bool, false),
  loadWithOverviewMode: setting(bool, true),
  loadsImagesAutomatically: setting(bool, true),
  maximumViewportInset: setting(EdgeInsets),
  maximumZoomScale: setting(float64, 1),
  mediaContentTypesRequiringHardwareSupport: setting(text),
  mediaPlaybackRequiresUserGesture: setting(bool, true, 'autoplay'),
  mediaType: setting(text),
  minimumFontSize: setting(int64, 8),
  minimumLogicalFontSize: setting(int64, 8),
  minimumViewportInset: setting(EdgeInsets),
  minimumZoomScale: setting(float64, 1),
  mixedContentMode: setting(MixedContentMode),
  needInitialFocus: setting(bool, true),
  networkAvailable: setting(bool),
  nonClientRegionSupportEnabled: setting(bool, false),
  obscuredContentFillEdges: setting(ObscuredContentFillEdges),
  obscuredContentInsets: setting(EdgeInsets),
  offscreenPreRaster: setting(bool, false),
  overScrollMode: setting(OverScrollMode, 'IF_CONTENT_SCROLLS'),
  pageZoom: setting(float64, 1, 'metrics'),
  passwordAutosaveEnabled: setting(bool, false),
  pictographFontFamily: setting(text),
  pinchSmooth: setting(bool, false),
  pinchZoomEnabled: setting(bool, true),
  pluginScriptsForMainFrameOnly: setting(bool, false),
  pluginScriptsOriginAllowList: setting(list(text)),
  preferredContentMode: setting(PreferredContentMode, 'RECOMMENDED', 'metrics'),
  regexToAllowSyncUrlLoading: setting(text),
  regexToCancelSubFramesLoading: setting(text, undefined, 'subFrames'),
  rendererPriorityPolicy: setting(RendererPriorityPolicy),
  reputationCheckingRequired: setting(bool, true),
  requestedWithHeaderOriginAllowList: setting(list(text)),
  resourceCustomSchemes: setting(list(text), []),
  safeBrowsingEnabled: setting(bool, true, 'harmfulSites'),
  sansSerifFontFamily: setting(text, 'sans-serif'),
  saveFormData: setting(bool, true),
  scrollBarDefaultDelayBeforeFade: setting(int64),
  scrollBarFadeDuration: setting(int64),
  scrollBarStyle: setting(ScrollBarStyle, 'SCROLLBARS_INSIDE_OVERLAY'),
  scrollMultiplier: setting(int64, 1),
  scrollbarFadingEnabled: setting(bool, true),
  scrollsToTop: setting(bool, true),
  selectionGranularity: setting(SelectionGranularity, 'DYNAMIC'),
  serifFontFamily: setting(text, 'sans-serif'),
  sharedCookiesEnabled: setting(bool, false),
  shouldPrintBackgrounds: setting(bool, false),
  standardFontFamily: setting(text, 'sans-serif'),
  statusBarEnabled: setting(bool, true),
  supportMultipleWindows: setting(bool, false, 'newWindows'),
  supportZoom: setting(bool, true),
  suppressesIncrementalRendering: setting(bool, false),
  textZoom: setting(int64),
  thirdPartyCookiesEnabled: setting(bool, true, 'thirdPartyCookies'),
  transparentBackground: setting(bool, false, 'background'),
  underPageBackgroundColor: setting(CssColor),
  upgradeKnownHostsToHTTPS: setting(bool, true),
  useHybridComposition: setting(bool, true),
  useOnAjaxProgress: setting(bool),
  useOnAjaxReadyStateChange: setting(bool),
  useOnDownloadStart: setting(bool, undefined, 'downloads'),
  useOnLoadResource: setting(bool),
  useOnNavigationResponse: setting(bool, undefined, 'navigationDecisions'),
  useOnRenderProcessGone: setting(bool),
  useOnShowFileChooser: setting(bool),
  useShouldInterceptAjaxRequest: setting(bool),
  useShouldInterceptFetchRequest: setting(bool),
  useShouldInterceptRequest: setting(bool),
  useShouldOverrideUrlLoading: setting(bool, undefined, 'navigationDecisions'),
  useWideViewPort: setting(bool, true, 'metrics'),
  userAgent: setting(text, '', 'userAgent'),
  verticalScrollBarEnabled: setting(bool, true),
  verticalScrollbarPosition: setting(VerticalScrollbarPosition, 'SCROLLBAR_POSITION_DEFAULT'),
  verticalScrollbarThumbColor: setting(CssColor),
  verticalScrollbarTrackColor: setting(CssColor),
  webExtensionContextUrl: setting(text),
  webRTCUdpPortsRange: setting(text),
  webViewAssetLoader: setting(WebViewAssetLoader),
} as const

/**
 * The option names and the value type of each option are read from this type, so a row's key is
 * the one place where a name has to be written.
 */
type Table = typeof webViewSettingsTable
export type WebViewSettingName = keyof Table

/**
 * Makes each row an optional field, so undefined is legal for an option even where the table has a
 * default. `Object.fromEntries` loses which key has which type, and the cast restores it:
 * `cacheMode` becomes one of the cache modes or undefined, `pageZoom` a number or undefined. The
 * compiler does not check the cast against the mapping above it, so a change to how the fields are
 * built has to be made in both.
 */
export const VexlanWebViewSettings = printedRecord(
  'VexlanWebViewSettings',
  Object.fromEntries(
    Object.entries(webViewSettingsTable).map(([name, { type }]) => [name, optional(type as Type<unknown>)]),
  ) as { readonly [N in WebViewSettingName]: Type<ValueOf<Table[N]['type']> | undefined> },
)
export type VexlanWebViewSettings = ValueOf<typeof VexlanWebViewSettings>

/** Options not given have their defaults; one given as `undefined` is absent, so the engine decides. */
export function webViewSettings(given: VexlanWebViewSettings = {}): VexlanWebViewSettings {
  // Rows without a default take part too and give entries such as `['textZoom', undefined]`, so
  // the result has a key for each option. Defaults are handed over by reference: the empty list of
  // `contentBlockers` is the table's own array in each result, and a caller that pushed to it
  // would change the default for later calls.
  const defaults = Object.entries(webViewSettingsTable).map(([name, row]) => [name, row.default])
  // `given` is spread last so that it wins; the other order would overwrite the caller's choices
  // with the defaults. A spread copies a key even when its value is undefined: `{
  // javaScriptEnabled: undefined }` replaces the default true with undefined, whereas `{}` leaves
  // it true.
  const settings: VexlanWebViewSettings = { ...Object.fromEntries(defaults), ...given }
  // The minimum font size is the exception to undefined being kept: `{ minimumFontSize: undefined
  // }` ends as 8, the table's default. A given 0 stays 0, because `??` replaces just null and
  // undefined. `minimumLogicalFontSize` has the same default but no such step, so undefined
  // remains undefined there.
  return {
    ...settings,
    minimumFontSize: settings.minimumFontSize ?? webViewSettingsTable.minimumFontSize.default,
  }
}

/** What has to be applied anew when a view's settings change. */
export function changedEffects(
  before: VexlanWebViewSettings,
  after: VexlanWebViewSettings,
): ReadonlySet<WebViewSettingEffect> {
  // A set, because several options share an effect: if `pageZoom` and `useWideViewPort` both
  // change, `metrics` is reported once.
  const changed = new Set<WebViewSettingEffect>()
  // Walks the table and not the arguments, so an option missing from one of them is still
  // compared, with undefined on that side. Effects enter the set in the table's order, not in an
  // order of application.
  for (const [name, { effect, type }] of Object.entries(webViewSettingsTable)) {
    // `Object.entries` gives its keys as plain strings. The assertion holds because they are the
    // keys of the table from which `WebViewSettingName` is made.
    const key = name as WebViewSettingName
    // The effect is tested first, so a row without one is never compared, and a new
    // `contentBlockers` list goes unreported. Equality is left to the wire type, wrapped in
    // `optional` because either side may be undefined. Defaults are not filled in here: comparing
    // `{}` with `{ javaScriptEnabled: true }` sets undefined against true although true is the
    // default, so pass both sides through `webViewSettings` first.
    if (effect && !optional(type as Type<unknown>).equal(before[key], after[key])) changed.add(effect)
  }
  // An empty set means that there is nothing to apply, not that the settings are equal: options
  // without an effect may still differ.
  return changed
}

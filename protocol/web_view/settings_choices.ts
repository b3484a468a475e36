/*
 * Lists the strings that the choice options of a page view may take, each list as an enumeration
 * that exists at run time. The settings table uses them as the types of its rows and takes
 * defaults such as `LOAD_DEFAULT` from them, so removing or renaming a string here breaks the rows
 * that name it. A type of the same name is exported for some of them; for the others it can be had
 * through `ValueOf`.
 */
import { enumeration, type ValueOf } from '../wire/wire.ts'

export const ActionModeMenuItem = enumeration('ActionModeMenuItem', [
  'MENU_ITEM_NONE',
  'MENU_ITEM_PROCESS_TEXT',
  'MENU_ITEM_SHARE',
  'MENU_ITEM_WEB_SEARCH',
])

export const CacheMode = enumeration('CacheMode', [
  'LOAD_CACHE_ELSE_NETWORK',
  'LOAD_CACHE_ONLY',
  'LOAD_DEFAULT',
  'LOAD_NO_CACHE',
])

export const ContentInsetAdjustmentBehavior = enumeration('ContentInsetAdjustmentBehavior', [
  'ALWAYS',
  'AUTOMATIC',
  'NEVER',
  'SCROLLABLE_AXES',
])

/**
 * The settings table takes a list of these, with `['NONE']` and not an empty list as the default.
 * Nothing here rules out `NONE` or `ALL` beside a single kind, so a reader has to decide what such
 * a mix means.
 */
export const DataDetectorType = enumeration('DataDetectorType', [
  'ADDRESS',
  'ALL',
  'CALENDAR_EVENT',
  'FLIGHT_NUMBER',
  'LINK',
  'LOOKUP_SUGGESTION',
  'NONE',
  'PHONE_NUMBER',
  'SPOTLIGHT_SUGGESTION',
  'TRACKING_NUMBER',
])
export type DataDetectorType = ValueOf<typeof DataDetectorType>

export const DecelerationRate = enumeration('DecelerationRate', ['FAST', 'NORMAL'])

export const FontHintingStyle = enumeration('FontHintingStyle', ['FULL', 'MEDIUM', 'NONE', 'SLIGHT'])

export const FontSubpixelLayout = enumeration('FontSubpixelLayout', ['BGR', 'RGB', 'VBGR', 'VRGB'])

/**
 * The `forceDark` option that uses this has no effect in the settings table; `forcedDark` belongs
 * to the boolean `forceDarkAccess`.
 */
export const ForceDark = enumeration('ForceDark', ['AUTO', 'OFF', 'ON'])

export const ForceDarkStrategy = enumeration('ForceDarkStrategy', [
  'PREFER_WEB_THEME_OVER_USER_AGENT_DARKENING',
  'USER_AGENT_DARKENING_ONLY',
  'WEB_THEME_DARKENING_ONLY',
])

export const LayoutAlgorithm = enumeration('LayoutAlgorithm', ['NARROW_COLUMNS', 'NORMAL', 'TEXT_AUTOSIZING'])

export const MixedContentMode = enumeration('MixedContentMode', [
  'MIXED_CONTENT_ALWAYS_ALLOW',
  'MIXED_CONTENT_COMPATIBILITY_MODE',
  'MIXED_CONTENT_NEVER_ALLOW',
])

export const OverScrollMode = enumeration('OverScrollMode', ['ALWAYS', 'IF_CONTENT_SCROLLS', 'NEVER'])

export const PdfToolbarItem = enumeration('PdfToolbarItem', [
  'BOOKMARKS',
  'FIT_PAGE',
  'FULL_SCREEN',
  'MORE_SETTINGS',
  'NONE',
  'PAGE_LAYOUT',
  'PAGE_SELECTOR',
  'PRINT',
  'ROTATE',
  'SAVE',
  'SAVE_AS',
  'SEARCH',
  'ZOOM_IN',
  'ZOOM_OUT',
])

/**
 * A change from one of these to another is reported by `changedEffects` as `metrics`.
 */
export const PreferredContentMode = enumeration('PreferredContentMode', ['DESKTOP', 'MOBILE', 'RECOMMENDED'])
export type PreferredContentMode = ValueOf<typeof PreferredContentMode>

export const ReferrerPolicy = enumeration('ReferrerPolicy', [
  'no-referrer',
  'no-referrer-when-downgrade',
  'origin',
  'origin-when-cross-origin',
  'same-origin',
  'strict-origin',
  'strict-origin-when-cross-origin',
  'unsafe-url',
])

/**
 * Used in two directions: as the priority asked for in the settings and as the one reported when
 * the render process is gone. A change to the list touches both.
 */
export const RendererPriority = enumeration('RendererPriority', [
  'RENDERER_PRIORITY_BOUND',
  'RENDERER_PRIORITY_IMPORTANT',
  'RENDERER_PRIORITY_WAIVED',
])
export type RendererPriority = ValueOf<typeof RendererPriority>

/**
 * `allow-all` and `allow-none` are not tokens of HTML's `sandbox` attribute, so a list holding
 * either has to be translated before it is written there.
 */
export const SandboxToken = enumeration('SandboxToken', [
  'allow-all',
  'allow-none',
  'allow-downloads',
  'allow-forms',
  'allow-modals',
  'allow-orientation-lock',
  'allow-pointer-lock',
  'allow-popups',
  'allow-popups-to-escape-sandbox',
  'allow-presentation',
  'allow-same-origin',
  'allow-scripts',
  'allow-top-navigation',
  'allow-top-navigation-by-user-activation',
])

export const ScrollBarStyle = enumeration('ScrollBarStyle', [
  'SCROLLBARS_INSIDE_INSET',
  'SCROLLBARS_INSIDE_OVERLAY',
  'SCROLLBARS_OUTSIDE_INSET',
  'SCROLLBARS_OUTSIDE_OVERLAY',
])

export const SelectionGranularity = enumeration('SelectionGranularity', ['CHARACTER', 'DYNAMIC'])

export const VerticalScrollbarPosition = enumeration('VerticalScrollbarPosition', [
  'SCROLLBAR_POSITION_DEFAULT',
  'SCROLLBAR_POSITION_LEFT',
  'SCROLLBAR_POSITION_RIGHT',
])

export const WebViewLayoutMode = enumeration('WebViewLayoutMode', ['FIT_CONTENT', 'NONE'])

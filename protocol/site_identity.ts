import { FaviconError } from './errors.ts'
import {
  bool,
  bytes,
  enumeration,
  handle,
  int32,
  int64,
  list,
  newHandle,
  operation,
  optional,
  record,
  streamOperation,
  text,
  uint32,
  type ValueOf,
} from './wire/wire.ts'

export const IconKind = enumeration('IconKind', [
  'icon',
  'appleTouchIcon',
  'appleTouchIconPrecomposed',
  'maskIcon',
  'manifestIcon',
])
export type IconKind = ValueOf<typeof IconKind>

export const IconColorScheme = enumeration('IconColorScheme', ['any', 'light', 'dark'])
export type IconColorScheme = ValueOf<typeof IconColorScheme>

/** An icon that a page declares. */
export const IconCandidate = record('IconCandidate', {
  url: text,
  kind: IconKind,
  colorScheme: IconColorScheme,
  maskColor: optional(text),
  sizes: optional(text),
  isVector: bool,
  /** The page declares none: this is a guess at the usual place. */
  isFallback: bool,
  mimeType: optional(text),
  purpose: optional(text),
})
export type IconCandidate = ValueOf<typeof IconCandidate>

/** What a page says about itself. */
export const SitePageMetadata = record('SitePageMetadata', {
  pageUrl: text,
  canonicalUrl: optional(text),
  title: optional(text),
  description: optional(text),
  applicationName: optional(text),
  openGraphTitle: optional(text),
  openGraphDescription: optional(text),
  openGraphImageUrl: optional(text),
  openGraphImageWidth: optional(int32),
  openGraphImageHeight: optional(int32),
  openGraphType: optional(text),
  twitterCard: optional(text),
  twitterTitle: optional(text),
  twitterDescription: optional(text),
  twitterImageUrl: optional(text),
  themeColorLight: optional(text),
  themeColorDark: optional(text),
  /** The core's own; the window sends 0. */
  coreStamp: int64,
})
export type SitePageMetadata = ValueOf<typeof SitePageMetadata>

/** An icon that was loaded and drawn: the picture is a PNG of ours, whatever the site sent. */
export const FetchedIcon = record('FetchedIcon', {
  url: text,
  kind: IconKind,
  colorScheme: IconColorScheme,
  maskColor: optional(text),
  sizes: optional(text),
  isFallback: bool,
  bytes,
  mimeType: optional(text),
})
export type FetchedIcon = ValueOf<typeof FetchedIcon>

/** All that a page has shown of itself at one time. */
export const SiteIdentityObservation = record('SiteIdentityObservation', {
  pageUrl: text,
  /** Other addresses that lead to the same page. */
  aliasUrls: list(text),
  /** None when the page has only changed its icon. */
  metadata: optional(SitePageMetadata),
  declaredIcons: list(IconCandidate),
  fetchedIcons: list(FetchedIcon),
  iconKinds: list(IconKind),
  iconPixels: uint32,
  colorScheme: IconColorScheme,
})
export type SiteIdentityObservation = ValueOf<typeof SiteIdentityObservation>

export const SiteCover = record('SiteCover', {
  url: text,
  pageUrl: text,
  width: uint32,
  height: uint32,
  image: bytes,
  isPinned: bool,
  seenAtMs: int64,
  fetchedAtMs: int64,
})

/** How a site's icon is drawn. Without a picture it is a letter of the label on the colour. */
export const SiteIconDisplay = record('SiteIconDisplay', {
  iconBytes: optional(bytes),
  /** Alpha, red, green, blue. */
  fallbackColor: optional(uint32),
  fallbackLabel: text,
})
export type SiteIconDisplay = ValueOf<typeof SiteIconDisplay>

/** Without addresses and without a detail everything may have changed. */
export const SiteIdentityChange = record('SiteIdentityChange', {
  changedUrls: list(text),
  detail: optional(text),
})
export type SiteIdentityChange = ValueOf<typeof SiteIdentityChange>

const siteIdentity = handle('BrowserSiteIdentity')
const fails = FaviconError

export const createSiteIdentity = operation(222, 'browserSiteIdentity.new', {
  gives: newHandle('BrowserSiteIdentity'),
})
export const observeSite = operation(224, 'siteIdentity.observe', {
  takes: { siteIdentity, observation: SiteIdentityObservation },
  fails,
})
/** Which icons are worth loading; none that is known already. */
export const planIconFetches = operation(226, 'siteIdentity.planFetches', {
  takes: {
    siteIdentity,
    declaredIcons: list(IconCandidate),
    iconPixels: uint32,
    colorScheme: IconColorScheme,
  },
  gives: list(IconCandidate),
  fails,
})
export const observeCover = operation(225, 'siteIdentity.observeCover', {
  takes: { siteIdentity, pageUrl: text, coverUrl: text, image: optional(bytes), isPinned: bool },
  gives: optional(SiteCover),
  fails,
})
export const hasFreshCover = operation(221, 'siteIdentity.hasFreshCover', {
  takes: { siteIdentity, coverUrl: text },
  gives: bool,
  fails,
})
/** Answers whether there is such a cover. */
export const setCoverPinned = operation(227, 'siteIdentity.setCoverPinned', {
  takes: { siteIdentity, coverUrl: text, isPinned: bool },
  gives: bool,
  fails,
})
export const getPageMetadata = operation(220, 'siteIdentity.getPageMetadata', {
  takes: { siteIdentity, pageUrl: text },
  gives: optional(SitePageMetadata),
  fails,
})
export const getIconDisplay = operation(218, 'siteIdentity.getIconDisplay', {
  takes: {
    siteIdentity,
    url: text,
    pixelSize: uint32,
    /** Below it a picture is too coarse to be shown at that size. */
    minimumPixelSize: uint32,
    colorScheme: IconColorScheme,
  },
  gives: SiteIconDisplay,
  fails,
})
export const watchSiteIdentityChanges = streamOperation(228, 'watchSiteIdentityChanges', {
  item: SiteIdentityChange,
  takes: { siteIdentity },
  fails,
})

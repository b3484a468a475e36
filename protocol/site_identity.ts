import { bool, enumeration, int32, int64, optional, record, text, type ValueOf } from './wire/wire.ts'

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

import type {
  IconCandidate,
  IconColorScheme,
  IconKind,
  SitePageMetadata,
} from '../../../../protocol/site_identity.ts'
import { isObject } from '../../../settings/preferences/preference_formats.ts'

/** What a page reported about itself. Nothing in it can be relied on. */
export type PageSnapshot = Readonly<Record<string, unknown>>

/** A text counts only when something is left of it after trimming. */
export function nonBlank(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined
}

const iconKinds: Readonly<Record<string, IconKind>> = {
  'apple-touch-icon': 'appleTouchIcon',
  'apple-touch-icon-precomposed': 'appleTouchIconPrecomposed',
  'mask-icon': 'maskIcon',
  'manifest-icon': 'manifestIcon',
}

export function parseIconCandidates(icons: unknown): IconCandidate[] {
  return listOf(icons).flatMap((icon) => {
    const url = nonBlank(icon.href)
    if (!url) return []
    const kind = nonBlank(icon.kind) ?? ''
    const scheme = nonBlank(icon.colorScheme)
    return {
      url,
      kind: Object.hasOwn(iconKinds, kind) ? (iconKinds[kind] as IconKind) : 'icon',
      colorScheme: scheme === 'light' || scheme === 'dark' ? scheme : 'any',
      maskColor: nonBlank(icon.maskColor),
      sizes: nonBlank(icon.sizes),
      isVector: icon.isVector === true,
      isFallback: icon.source === 'fallback',
      mimeType: nonBlank(icon.mimeType),
      purpose: nonBlank(icon.purpose),
    }
  })
}

/** `pageUrl` is what the tab holds for the page, never what the page says. None for a snapshot with a size that isn't whole. */
export function buildPageMetadata(pageUrl: string, snapshot: PageSnapshot): SitePageMetadata | undefined {
  const openGraph = objectOf(snapshot.openGraph)
  const twitter = objectOf(snapshot.twitter)
  const [width, height] = [openGraph.imageWidth ?? undefined, openGraph.imageHeight ?? undefined]
  if (!isWholeOrAbsent(width) || !isWholeOrAbsent(height)) return undefined
  return {
    pageUrl,
    canonicalUrl: nonBlank(snapshot.canonicalUrl),
    title: nonBlank(snapshot.title),
    description: nonBlank(snapshot.description),
    applicationName: nonBlank(snapshot.applicationName) ?? nonBlank(openGraph.siteName),
    openGraphTitle: nonBlank(openGraph.title),
    openGraphDescription: nonBlank(openGraph.description),
    openGraphImageUrl: nonBlank(openGraph.imageUrl),
    openGraphImageWidth: width,
    openGraphImageHeight: height,
    openGraphType: nonBlank(openGraph.type),
    twitterCard: nonBlank(twitter.card),
    twitterTitle: nonBlank(twitter.title),
    twitterDescription: nonBlank(twitter.description),
    twitterImageUrl: nonBlank(twitter.imageUrl),
    themeColorLight: themeColorOf(snapshot, 'light') ?? themeColorOf(snapshot, 'any'),
    themeColorDark: themeColorOf(snapshot, 'dark'),
    coreStamp: 0,
  }
}

export function coverUrlOf(snapshot: PageSnapshot): string | undefined {
  return nonBlank(objectOf(snapshot.openGraph).imageUrl) ?? nonBlank(objectOf(snapshot.twitter).imageUrl)
}

/** The first entry of a scheme decides, also when it names no colour. */
export function themeColorOf(snapshot: PageSnapshot, scheme: IconColorScheme): string | undefined {
  return nonBlank(listOf(snapshot.themeColors).find(({ colorScheme }) => colorScheme === scheme)?.color)
}

function isWholeOrAbsent(value: unknown): value is number | undefined {
  return value === undefined || Number.isInteger(value)
}

function objectOf(value: unknown): PageSnapshot {
  return isObject(value) ? value : {}
}

function listOf(value: unknown): PageSnapshot[] {
  return Array.isArray(value) ? value.filter(isObject) : []
}

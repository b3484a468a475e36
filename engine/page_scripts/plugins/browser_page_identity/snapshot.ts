import { type Icon, linkedIcons, manifestIcons } from './icons.ts'
import { addressOf, colorSchemeOf } from './references.ts'

interface ThemeColor {
  readonly colorScheme: 'light' | 'dark' | 'any'
  readonly color: string
}

export interface PageIdentity {
  readonly isTopLevel: boolean
  readonly url: string
  readonly canonicalUrl: string | null
  readonly title: string
  readonly description: string | null
  readonly applicationName: string | null
  readonly openGraph: Readonly<Record<string, string | number | null>>
  readonly twitter: Readonly<Record<string, string | null>>
  readonly themeColors: readonly ThemeColor[]
  readonly icons: readonly Icon[]
}

/** Everything that the page says about itself, its manifest included. */
export async function takeSnapshot(): Promise<PageIdentity> {
  const page = describePage()
  return { ...page, icons: [...page.icons, ...(await manifestIcons())] }
}

export function describePage(): PageIdentity {
  return {
    isTopLevel: window.top === window,
    url: location.href,
    canonicalUrl: addressOf(document.querySelector('link[rel~="canonical" i]')?.getAttribute('href')),
    title: document.title,
    description: meta('description'),
    applicationName: meta('application-name') ?? meta('apple-mobile-web-app-title'),
    openGraph: {
      title: meta('og:title'),
      description: meta('og:description'),
      imageUrl: addressOf(meta('og:image:secure_url') ?? meta('og:image') ?? meta('og:image:url')),
      imageWidth: wholeNumber(meta('og:image:width')),
      imageHeight: wholeNumber(meta('og:image:height')),
      type: meta('og:type'),
      siteName: meta('og:site_name'),
    },
    twitter: {
      card: meta('twitter:card'),
      title: meta('twitter:title'),
      description: meta('twitter:description'),
      imageUrl: addressOf(meta('twitter:image') ?? meta('twitter:image:src')),
    },
    themeColors: themeColors(),
    icons: linkedIcons(),
  }
}

/** Sites write either attribute for either kind. */
function meta(name: string): string | null {
  const element = document.querySelector(`meta[name="${name}" i], meta[property="${name}" i]`)
  return element?.getAttribute('content')?.trim() || null
}

function themeColors(): ThemeColor[] {
  return [...document.querySelectorAll('meta[name="theme-color" i]')].map((element) => ({
    colorScheme: colorSchemeOf(element),
    color: element.getAttribute('content')?.trim() ?? '',
  }))
}

function wholeNumber(text: string | null): number | null {
  return text && /^\d{1,6}$/.test(text) ? Number(text) : null
}

import { cutText, longest } from '../../../../protocol/page_lengths.ts'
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
  return { ...page, icons: [...page.icons, ...(await manifestIcons())].slice(0, longest.list) }
}

export function describePage(): PageIdentity {
  return {
    isTopLevel: window.top === window,
    url: location.href,
    canonicalUrl: addressOf(document.querySelector('link[rel~="canonical" i]')?.getAttribute('href')),
    title: cutText(document.title, longest.title),
    description: meta('description'),
    applicationName: meta('application-name') ?? meta('apple-mobile-web-app-title'),
    openGraph: {
      title: meta('og:title'),
      description: meta('og:description'),
      imageUrl: addressOf(content('og:image:secure_url') ?? content('og:image') ?? content('og:image:url')),
      imageWidth: wholeNumber(meta('og:image:width')),
      imageHeight: wholeNumber(meta('og:image:height')),
      type: meta('og:type'),
      siteName: meta('og:site_name'),
    },
    twitter: {
      card: meta('twitter:card'),
      title: meta('twitter:title'),
      description: meta('twitter:description'),
      imageUrl: addressOf(content('twitter:image') ?? content('twitter:image:src')),
    },
    themeColors: themeColors(),
    icons: linkedIcons(),
  }
}

/** Sites write either attribute for either kind. */
function content(name: string): string | null {
  const element = document.querySelector(`meta[name="${name}" i], meta[property="${name}" i]`)
  return element?.getAttribute('content')?.trim() || null
}

function meta(name: string): string | null {
  return cutText(content(name) ?? '', longest.text) || null
}

function themeColors(): ThemeColor[] {
  const elements = [...document.querySelectorAll('meta[name="theme-color" i]')]
  return elements.slice(0, longest.list).map((element) => ({
    colorScheme: colorSchemeOf(element),
    color: cutText(element.getAttribute('content')?.trim() ?? '', longest.name),
  }))
}

function wholeNumber(text: string | null): number | null {
  return text && /^\d{1,6}$/.test(text) ? Number(text) : null
}

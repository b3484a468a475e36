import { cutText, longest } from '../../../../protocol/page_lengths.ts'
import { world } from '../../world.ts'
import { addressOf, colorSchemeOf } from './references.ts'

export interface Icon {
  readonly href: string
  readonly kind: string
  readonly colorScheme: 'light' | 'dark' | 'any'
  readonly maskColor: string | null
  readonly sizes: string | null
  readonly isVector: boolean
  readonly source: 'declared' | 'fallback'
  readonly mimeType: string | null
  readonly purpose: string | null
}

const linkKinds = ['apple-touch-icon-precomposed', 'apple-touch-icon', 'mask-icon', 'icon']

/** The icons that the page links to; where it names none, the one that sites keep at the usual place. */
export function linkedIcons(): Icon[] {
  const links = [...document.querySelectorAll('link[rel*="icon" i][href]')]
  const icons = links.slice(0, longest.list).flatMap((link) => {
    const relations = (link.getAttribute('rel') ?? '').toLowerCase().split(/\s+/)
    const kind = linkKinds.find((known) => relations.includes(known))
    const href = addressOf(link.getAttribute('href'))
    return kind && href
      ? icon({
          href,
          kind,
          colorScheme: colorSchemeOf(link),
          maskColor: text(link.getAttribute('color')),
          sizes: text(link.getAttribute('sizes')),
          mimeType: text(link.getAttribute('type')),
        })
      : []
  })
  const usual = /^https?:$/.test(location.protocol) && addressOf('/favicon.ico')
  return icons.length === 0 && usual ? [icon({ href: usual, kind: 'icon', source: 'fallback' })] : icons
}

interface ManifestIcon {
  readonly src?: unknown
  readonly sizes?: unknown
  readonly type?: unknown
  readonly purpose?: unknown
}

export async function manifestIcons(): Promise<Icon[]> {
  const manifest = addressOf(document.querySelector('link[rel~="manifest" i]')?.getAttribute('href'))
  if (!manifest) return []
  try {
    const { base64 } = (await world.ask('fetchAsset', { url: manifest })) as { base64?: string }
    const { icons } = JSON.parse(new TextDecoder().decode(Uint8Array.fromBase64(base64 ?? '')))
    return (icons as ManifestIcon[]).flatMap(({ src, sizes, type, purpose }) => {
      const href = typeof src === 'string' && URL.parse(src, manifest)?.href
      return href
        ? icon({
            href,
            kind: 'manifest-icon',
            sizes: text(sizes),
            mimeType: text(type),
            purpose: text(purpose),
          })
        : []
    })
  } catch {
    return []
  }
}

function icon(told: Partial<Icon> & Pick<Icon, 'href' | 'kind'>): Icon {
  const isVector = told.mimeType?.includes('svg') || /\.svg$/i.test(URL.parse(told.href)?.pathname ?? '')
  return {
    colorScheme: 'any',
    maskColor: null,
    sizes: null,
    isVector,
    source: 'declared',
    mimeType: null,
    purpose: null,
    ...told,
  }
}

function text(value: unknown): string | null {
  return typeof value === 'string' ? cutText(value, longest.name) : null
}

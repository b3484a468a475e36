import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { hasPrivateLookProvider } from '../../design/overlays/private_look.ts'
import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import { lettersOf } from '../../l10n/letters.ts'
import { brightnessProvider } from '../../platform/theme_mode.ts'
import { siteTitle } from '../history/site_text.ts'
import styles from './SiteIcon.module.css'
import { iconRequest, siteIconProvider } from './site_icons.ts'

interface SiteIconProps {
  /** The address of any page of the site. */
  readonly url: string
  readonly title?: string | undefined
  readonly size: number
}

/** A private window is dark in every theme. */
const colorSchemeProvider = atom((get) => (get(hasPrivateLookProvider) ? 'dark' : get(brightnessProvider)))

/** Stands for a page wherever one is named: its icon, or a letter on a colour that its site always has. */
export function SiteIcon({ url, title = '', size }: SiteIconProps) {
  const icon = useAtomValue(siteIconProvider(iconRequest(url, size, useAtomValue(colorSchemeProvider))))
  // The answer comes within a frame or two: a letter in its place would only flash.
  if (!icon) return <span className={styles.box} style={{ width: size, height: size }} />
  if (icon.picture) return <IconPicture png={icon.picture} size={size} />
  const first = lettersOf(siteTitle(title, url).replace(/^The\s+/, '')).next().value
  return <LetterAvatar letters={first?.toUpperCase() ?? '?'} size={size} colour={icon.colour} />
}

/** `png` is a picture of ours, never a file of a site. */
export function IconPicture({ png, size }: { readonly png: Uint8Array; readonly size: number }) {
  const source = useMemo(() => `data:image/png;base64,${png.toBase64()}`, [png])
  const width = new DataView(png.buffer, png.byteOffset).getUint32(16) / devicePixelRatio
  const isCoarse = width < size * 0.6
  const shownSize = isCoarse ? Math.max(width, size / 2) : size
  return (
    <span
      className={styles.box}
      style={{ width: size, height: size, borderRadius: size / 4 }}
      data-coarse={isCoarse || undefined}
    >
      <img src={source} alt="" width={shownSize} height={shownSize} decoding="sync" draggable={false} />
    </span>
  )
}

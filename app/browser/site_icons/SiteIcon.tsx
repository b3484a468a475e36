import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import { siteLocation, siteTitle } from '../history/site_text.ts'

interface SiteIconProps {
  /** Of any page of the site. */
  readonly url: string
  readonly title?: string
  readonly size: number
}

/** Making one takes longer than using it. */
const letters = new Intl.Segmenter()

/** Stands for a page wherever one is named: a letter on a colour that its site always has. */
export function SiteIcon({ url, title = '', size }: SiteIconProps) {
  const [first] = letters.segment(siteTitle(title, url))
  const letter = first?.segment.toUpperCase() ?? ''
  return <LetterAvatar letters={letter} size={size} colour={siteColour(siteLocation(url))} />
}

function siteColour(site: string): string {
  let hue = 0
  for (const letter of site) hue = (hue * 31 + (letter.codePointAt(0) ?? 0)) % 360
  return `oklch(61% 0.085 ${hue})`
}

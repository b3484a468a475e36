import type { CloudTabRecord } from '../../../protocol/sync.ts'
import { IconPicture, SiteIcon } from '../../browser/site_icons/SiteIcon.tsx'

/** As the other device has it; this one may never have been on the site. */
export function CloudTabIcon({ tab, size }: { readonly tab: CloudTabRecord; readonly size: number }) {
  const { icon, url, title } = tab
  return icon ? <IconPicture png={icon} size={size} /> : <SiteIcon url={url} title={title} size={size} />
}

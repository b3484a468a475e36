import { PageListRow, type PageListRowProps } from '../../design/lists/PageListRow.tsx'
import { siteLocation } from '../history/site_text.ts'
import { SiteIcon } from './SiteIcon.tsx'

interface SiteRowProps extends Omit<PageListRowProps, 'leading' | 'subtitle'> {
  readonly url: string
  /** In place of where the page lies. */
  readonly subtitle?: string
}

/** A page in a list of saved ones. */
export function SiteRow({ url, subtitle = siteLocation(url), ...row }: SiteRowProps) {
  const icon = <SiteIcon url={url} title={row.title} size={row.isCompact ? 28 : 40} />
  return <PageListRow {...row} subtitle={subtitle} leading={icon} />
}

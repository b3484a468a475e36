import { ChevronRight } from 'lucide-react'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { type PanePage, useOpenPanePage } from './pane_pages.tsx'

interface PanePageRowProps {
  readonly title: string
  readonly subtitle: string
  readonly page: PanePage
  readonly 'data-testid': string
}

/** Leads to settings that have a page of their own. */
export function PanePageRow({ page, ...row }: PanePageRowProps) {
  const open = useOpenPanePage()
  return <SettingsRow {...row} trailing={<ChevronRight aria-hidden size={16} />} onTap={() => open(page)} />
}

import type { ReactNode } from 'react'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { AccountGlassCard } from '../pieces/AccountGlassCard.tsx'
import styles from './AccountOverviewTile.module.css'

interface AccountOverviewTileProps {
  readonly title: string
  readonly phase: 'loading' | 'loaded' | 'failed'
  readonly count: number
  /** The whole line; `shown` is the number as it stands out there. */
  readonly countText: (count: number, shown: ReactNode) => ReactNode
  readonly emptyHint: string
  readonly picture: ReactNode
  readonly onTap: () => void
  readonly 'data-testid': string
}

/** Leads to something that the person has collected. */
export function AccountOverviewTile({ title, picture, onTap, ...rest }: AccountOverviewTileProps) {
  return (
    <AccountGlassCard cornerRadius={28} padding={18} onTap={onTap} data-testid={rest['data-testid']}>
      {picture}
      <strong className={styles.title}>{title}</strong>
      <span className={styles.state}>
        <TileState {...rest} />
      </span>
    </AccountGlassCard>
  )
}

type TileStateProps = Pick<AccountOverviewTileProps, 'phase' | 'count' | 'countText' | 'emptyHint'>

function TileState({ phase, count, countText, emptyHint }: TileStateProps) {
  const texts = useTexts().browser.account.dashboard
  if (phase === 'loading') return <Spinner size={14} />
  if (phase === 'failed') return texts.assetUnavailable
  if (count === 0) return emptyHint
  return countText(count, <b>{count}</b>)
}

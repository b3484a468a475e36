import { type PrimitiveAtom, useAtomValue } from 'jotai'
import { ChevronDown, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { ListPageHeader } from '../../design/bars/ListPageHeader.tsx'
import { PageScrollArea } from '../../design/bars/PageScrollArea.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../design/controls/GlassSearchField.tsx'
import { KeyedAnimatedList } from '../../design/motion/components/KeyedAnimatedList.tsx'
import { TimelineConnector } from '../../design/pieces/TimelineConnector.tsx'
import { dateFormat } from '../../l10n/date_format.ts'
import { appLocaleProvider, pair, useTexts } from '../../l10n/l10n.ts'
import { ListMessage, ListProgress } from '../saved_page/list_states.tsx'
import { useScrollPlace } from '../tabs/page_memory.ts'
import styles from './HistoryPage.module.css'
import { HistoryRow } from './HistoryRow.tsx'
import { clearHistoryFromScreen, deleteVisitsFromScreen } from './history_commands.tsx'
import { groupHistoryByDay, startOfDay } from './history_days.ts'
import type { HistoryList } from './history_list.ts'
import { useHeldRows } from './use_held_rows.ts'

interface HistoryPageProps {
  readonly list: HistoryList
  /** How far it is scrolled. */
  readonly place: PrimitiveAtom<number>
  readonly query: string | undefined
  readonly onQueryChanged: (query: string) => void
  /** With a search field of its own. */
  readonly isWide: boolean
  /** Seen small, and nobody scrolls it. */
  readonly isOnCard: boolean
  readonly onOpenUrl: (url: string) => void
}

const noMatches = () => pair('没有找到匹配的浏览记录。', 'No matching pages in your history.')

/** As many as fill a card. */
const entriesOnCard = 16

/** Where the person has been, day by day. */
export function HistoryPage({ list, place, query = '', ...rest }: HistoryPageProps) {
  const { onQueryChanged, isWide, isOnCard, onOpenUrl } = rest
  const texts = useTexts().browser.history
  const { phase, entries, hasMore, query: answered } = useAtomValue(list.provider)
  const area = useHeldRows(list, !isOnCard)
  useScrollPlace(area, isOnCard ? undefined : place)
  const rows = useMemo(() => {
    const shown = isOnCard ? entries.slice(0, entriesOnCard) : entries
    return groupHistoryByDay(shown).flatMap(({ day, groups }) => [
      { key: `${day.getTime()}`, day },
      ...groups.map((group) => ({ key: `${day.getTime()} ${group.newest.url}`, group })),
    ])
  }, [entries, isOnCard])
  return (
    <PageScrollArea ref={area} listed={answered} data-testid="browser-history-scroll">
      <Header isWide={isWide}>
        {isWide && (
          <GlassSearchField
            className={styles.search ?? ''}
            placeholder={texts.search}
            value={query}
            onChanged={onQueryChanged}
            inputKey="browser-history-search"
            clearKey="browser-history-search-clear"
          />
        )}
      </Header>
      {phase === 'loading' && <ListProgress />}
      {phase === 'failed' && (
        <ListMessage
          text={query.trim() ? texts.searchFailed : texts.loadFailed}
          data-testid="history-error-state"
        />
      )}
      {phase === 'loaded' && rows.length === 0 && <ListMessage text={answered ? noMatches() : texts.empty} />}
      {phase === 'loaded' && (
        <KeyedAnimatedList
          // What another search has found is another list; only what changes within one moves.
          key={answered}
          items={rows}
          keyOf={({ key }) => key}
          emptyHeight={0}
          rowsClassName={rows.length > 0 ? styles.timeline : undefined}
        >
          {(row) =>
            'day' in row ? (
              <HistoryDayHeader day={row.day} />
            ) : (
              <HistoryRow
                group={row.group}
                isLast={row === rows.at(-1)}
                onOpenUrl={onOpenUrl}
                onDelete={deleteVisitsFromScreen}
              />
            )
          }
        </KeyedAnimatedList>
      )}
      {hasMore && <LoadMore list={list} />}
    </PageScrollArea>
  )
}

function Header({ isWide, children }: { readonly isWide: boolean; readonly children: React.ReactNode }) {
  const texts = useTexts().browser
  const [isClearing, setIsClearing] = useState(false)
  const clear = async () => {
    await clearHistoryFromScreen(() => setIsClearing(true))
    setIsClearing(false)
  }
  return (
    <ListPageHeader title={isWide ? undefined : texts.bookmarks.history} subtitle={texts.history.footprint}>
      {children}
      <GlassActionButton
        height={42}
        cornerRadius={21}
        background="light-dark(rgb(255 255 255 / 64%), rgb(255 255 255 / 8%))"
        borderColour="light-dark(rgb(255 255 255 / 60%), rgb(255 255 255 / 10%))"
        contentColour="var(--foreground)"
        shadow="var(--large-shadow)"
        aria-label={texts.history.clearAll}
        data-testid="history-clear-all"
        onPressed={isClearing ? undefined : () => void clear()}
      >
        {texts.history.clear}
        <Trash2 aria-hidden size={16} />
      </GlassActionButton>
    </ListPageHeader>
  )
}

function HistoryDayHeader({ day }: { readonly day: Date }) {
  const texts = useTexts().browser.history
  const locale = useAtomValue(appLocaleProvider)
  const now = new Date()
  const isThisYear = day.getFullYear() === now.getFullYear()
  const date = dateFormat(locale, {
    month: 'long',
    day: 'numeric',
    ...(isThisYear ? { weekday: 'long' } : { year: 'numeric' }),
  }).format(day)
  const daysAgo = [0, -1].find((days) => startOfDay(now, days).getTime() === day.getTime())
  const label = daysAgo === undefined ? undefined : daysAgo === 0 ? texts.today : texts.yesterday
  return (
    <h2 className={styles.day} data-testid={`history-section-${day.getTime()}`}>
      <TimelineConnector isFirst />
      {label && <b>{label} · </b>}
      {date}
    </h2>
  )
}

function LoadMore({ list }: { readonly list: HistoryList }) {
  const texts = useTexts().browser.history
  const [isLoading, setIsLoading] = useState(false)
  const load = async () => {
    setIsLoading(true)
    await list.loadMore()
    setIsLoading(false)
  }
  return (
    <div className={styles.more}>
      <GlassActionButton
        icon={ChevronDown}
        label={texts.loadMore}
        data-testid="history-load-more"
        onPressed={isLoading ? undefined : () => void load()}
      />
    </div>
  )
}

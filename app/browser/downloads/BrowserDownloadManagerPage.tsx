import { useAtomValue } from 'jotai'
import { CircleArrowDown, Folder, LayoutGrid, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { DownloadItem, DownloadKind } from '../../../protocol/downloads.ts'
import { findDownloads } from '../../../protocol/find_downloads.ts'
import { PageScrollArea } from '../../design/bars/PageScrollArea.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../design/controls/GlassSearchField.tsx'
import { SelectionChipGroup } from '../../design/controls/SelectionChipGroup.tsx'
import { KeyedAnimatedList } from '../../design/motion/components/KeyedAnimatedList.tsx'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { showFailureToast } from '../../design/overlays/toasts.ts'
import type { GlassBottomBarItem } from '../../design/pieces/GlassBarItemView.tsx'
import { currentTranslations, type Texts, useTexts } from '../../l10n/l10n.ts'
import { ListMessage, ListProgress } from '../saved_page/list_states.tsx'
import styles from './BrowserDownloadManagerPage.module.css'
import { DownloadRow } from './DownloadRow.tsx'
import { DownloadUsageCard, RecentDownloadCard } from './DownloadSummary.tsx'
import { classifyDownloadFile, downloadFileKinds } from './download_kinds.ts'
import {
  type BrowserDownloadManagerState,
  browserDownloadManagerProvider,
  changeDownload,
  listMoreDownloads,
  searchDownloads,
  showDownloadKind,
} from './download_list.ts'
import { browserDownloadService } from './download_service.ts'
import { isActive } from './download_texts.ts'
import { ListEnd } from './ListEnd.tsx'

type ManagerTexts = Texts['browser']['downloadManager']
type KindName = DownloadKind | ''

export const downloadTabs = ['all', 'active', 'categories'] as const
const icons = { all: LayoutGrid, active: CircleArrowDown, categories: Folder }

export function downloadTabItems({ tabs }: ManagerTexts): readonly GlassBottomBarItem[] {
  return downloadTabs.map((name) => ({
    label: tabs[name],
    icon: icons[name],
    key: `browser-download-tab-${name}`,
  }))
}

/** All that was downloaded, in a panel (`embedded`) or on a page of its own. */
export function BrowserDownloadManagerPage({ embedded }: { readonly embedded: boolean }) {
  const texts = useTexts().browser.downloadManager
  const state = useAtomValue(browserDownloadManagerProvider)
  const { phase, summary, tab, kind, searchQuery } = state
  const isOverview = tab === 'all' && searchQuery.trim() === ''
  const visible = visibleItems(state)
  const recent = isOverview ? summary.newestCompleted : undefined
  return (
    <PageScrollArea data-testid="browser-download-scroll">
      <div className={styles.page}>
        {embedded ? (
          <GlassSearchField
            className={styles.search ?? ''}
            placeholder={texts.searchPlaceholder}
            value={searchQuery}
            onChanged={searchDownloads}
            inputKey="browser-download-search"
            clearKey="browser-download-search-clear"
          />
        ) : (
          <Header canClear={summary.hasEnded} />
        )}
        {phase === 'loading' && <ListProgress />}
        {phase === 'failed' && <ListMessage text={`${texts.loadFailedTitle}\n${texts.loadFailedMessage}`} />}
        {phase === 'loaded' && (
          <>
            {isOverview && <DownloadUsageCard summary={summary} />}
            {tab === 'categories' && (
              <div className={styles.kinds}>
                <SelectionChipGroup<KindName>
                  chips={[
                    { value: '', label: texts.tabs.all, key: 'browser-download-category-all' },
                    ...downloadFileKinds.map(({ name, text }) => ({
                      value: name,
                      label: texts.categories[text],
                      key: `browser-download-category-${name}`,
                    })),
                  ]}
                  selected={kind ?? ''}
                  onSelected={(name) => showDownloadKind(name || undefined)}
                  highlightKey="browser-download-category-indicator"
                />
              </div>
            )}
            {recent && (
              <section>
                <h2>{texts.sections.recentTitle}</h2>
                <RecentDownloadCard item={recent} />
              </section>
            )}
            <section data-testid="browser-download-files">
              <h2>{titleOf(state, texts)}</h2>
              <KeyedAnimatedList
                // Another choice is another list; only what changes within one moves.
                key={`${tab} ${kind}`}
                items={visible}
                keyOf={({ id }) => id}
                emptyText={emptyTextOf(state, texts)}
                emptyHeight={160}
              >
                {(item) => (
                  <div className={styles.row}>
                    <DownloadRow item={item} isCompact={embedded} />
                  </div>
                )}
              </KeyedAnimatedList>
              <ListEnd key={visible.length} onNear={listMoreDownloads} />
            </section>
          </>
        )}
      </div>
    </PageScrollArea>
  )
}

function Header({ canClear }: { readonly canClear: boolean }) {
  const texts = useTexts().browser.downloadManager
  const [isClearing, setIsClearing] = useState(false)
  const clear = async () => {
    setIsClearing(true)
    await clearFinishedDownloads()
    setIsClearing(false)
  }
  return (
    <header className={styles.header}>
      <h1>{texts.title}</h1>
      <GlassActionButton
        icon={Trash2}
        label={texts.clear}
        height={42}
        data-testid="browser-download-clear"
        onPressed={canClear && !isClearing ? () => void clear() : undefined}
      />
    </header>
  )
}

async function clearFinishedDownloads(): Promise<void> {
  const texts = () => currentTranslations().browser.downloadManager
  const isSure = await showGlassConfirmDialog(() => ({
    title: texts().clearTitle,
    message: texts().clearMessage,
    confirm: { label: texts().clear, isDestructive: true },
  }))
  if (!isSure) return
  const result = await changeDownload(browserDownloadService.clearEndedDownloads())
  if (result.outcome === 'failure' || (result.outcome === 'success' && result.value > 0))
    showFailureToast(texts().errors.deleteRecordFailed)
}

function visibleItems({
  items,
  tab,
  kind,
  searchQuery,
}: BrowserDownloadManagerState): readonly DownloadItem[] {
  const listed = items.filter(
    (item) =>
      (tab !== 'active' || isActive(item)) &&
      (tab !== 'categories' || kind === undefined || classifyDownloadFile(item).name === kind),
  )
  return findDownloads(listed, searchQuery)
}

function titleOf({ tab, kind, summary }: BrowserDownloadManagerState, texts: ManagerTexts): string {
  const chosen = tab === 'categories' && downloadFileKinds.find(({ name }) => name === kind)
  const { count = 0 } = summary.kinds.find((each) => each.kind === kind) ?? {}
  if (chosen) return `${texts.categories[chosen.text]} (${count})`
  return tab === 'active' ? texts.sections.activeTitle : texts.sections.filesTitle
}

function emptyTextOf({ tab, searchQuery }: BrowserDownloadManagerState, { empty }: ManagerTexts): string {
  if (searchQuery.trim() !== '') return `${empty.searchTitle}\n${empty.searchMessage}`
  if (tab === 'categories') return `${empty.categoryTitle}\n${empty.categoryMessage}`
  if (tab === 'active') return `${empty.activeTitle}\n${empty.activeMessage}`
  return `${empty.allTitle}\n${empty.allMessage}`
}

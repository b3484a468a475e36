import { useAtomValue } from 'jotai'
import { ChevronRight, RefreshCw, Sparkles } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { workspaceDestinationProvider } from '../../browser/scene/scene.ts'
import { browserTabProvider } from '../../browser/tabs/open_tabs.ts'
import { useKeptPlace, usePageState } from '../../browser/tabs/page_memory.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { SegmentedTabStrip } from '../../design/controls/SegmentedTabStrip.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { NotesList } from './NotesList.tsx'
import styles from './ReleaseNotesPage.module.css'
import { ReleaseVersionCard } from './ReleaseVersionCard.tsx'
import { acknowledgeRelease } from './release_checks.ts'
import {
  type ReleaseNotesFeed,
  refreshReleaseNotesFeed,
  releaseNotesFeedProvider,
} from './release_notes_feed.ts'
import { currentAppVersion, forgetRemoteReleaseNotes } from './release_notes_source.ts'
import { isNewer, type ReleaseVersion, releaseVersionDisplayText } from './release_version.ts'
import { type ShownNotes, shownNotes } from './shown_notes.ts'

interface ReleaseNotesPageProps {
  readonly tabId: string
  readonly isOnCard?: boolean
}

/** What each version has brought. */
export function ReleaseNotesPage({ tabId, isOnCard = false }: ReleaseNotesPageProps) {
  const url = shownUrl(useAtomValue(browserTabProvider(tabId)))
  const feed = useAtomValue(releaseNotesFeedProvider)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever opens it at another address wants to know what is new
  useEffect(() => {
    if (!isOnCard) void refreshReleaseNotesFeed()
  }, [url, isOnCard])
  const scroller = useKeptPlace(tabId, url, isOnCard)
  return (
    <div ref={scroller} className={styles.page} data-testid="release-notes-page">
      <main className={styles.column}>
        <ReleaseVersionCard version={releaseVersionDisplayText(currentAppVersion())} />
        {feed === 'loading' ? (
          <div className={styles.loading}>
            <Spinner size={22} />
          </div>
        ) : feed === 'failed' ? (
          <LoadFailure />
        ) : (
          <Notes {...{ feed, url, tabId, isOnCard }} />
        )}
      </main>
    </div>
  )
}

function LoadFailure() {
  const texts = useTexts().releaseNotes
  const retry = () => {
    forgetRemoteReleaseNotes()
    void refreshReleaseNotesFeed()
  }
  return (
    <PressableBox
      className={styles.failure}
      borderRadius={12}
      onTap={retry}
      data-testid="release-notes-retry"
    >
      <RefreshCw aria-hidden size={15} />
      {texts.loadFailed}
    </PressableBox>
  )
}

interface NotesProps extends Required<ReleaseNotesPageProps> {
  readonly feed: ReleaseNotesFeed
  readonly url: string
}

function Notes({ feed, url, tabId, isOnCard }: NotesProps) {
  const texts = useTexts().releaseNotes
  /** Whether the person wants to see the history. */
  const [choice, choose] = usePageState<boolean | undefined>(tabId, `choice ${url}`, undefined)
  const notes = shownNotes(feed, url, choice)
  useAcknowledgement(tabId, isOnCard ? undefined : notes.seen)
  return (
    <div className={styles.card}>
      {notes.hasModes && (
        <div className={styles.modes}>
          <SegmentedTabStrip
            height={38}
            cornerRadius={19}
            label={texts.title}
            segments={[
              { label: texts.currentTab, key: 'release-notes-segment-current' },
              { label: texts.historyTab, key: 'release-notes-segment-history' },
            ]}
            selectedIndex={notes.isHistory ? 1 : 0}
            onChanged={(index) => choose(index === 1)}
            data-testid="release-notes-mode-control"
          />
        </div>
      )}
      {/* Another list comes from the side on which its segment stands. */}
      <div
        key={String(notes.isHistory)}
        className={styles.notes}
        data-from={choice === undefined || isOnCard ? undefined : notes.isHistory ? 'end' : 'start'}
      >
        {notes.upgrade && !notes.isHistory && (
          <UpgradeBanner {...notes.upgrade} to={feed.currentVersion} onTap={() => choose(true)} />
        )}
        <NotesList {...notes} currentVersion={feed.currentVersion} />
      </div>
    </div>
  )
}

interface UpgradeBannerProps extends NonNullable<ShownNotes['upgrade']> {
  readonly to: ReleaseVersion
  readonly onTap: () => void
}

function UpgradeBanner({ from, to, count, onTap }: UpgradeBannerProps) {
  const [fromVersion, toVersion] = [from, to].map(releaseVersionDisplayText) as [string, string]
  return (
    <PressableBox
      className={styles.banner}
      borderRadius={12}
      onTap={onTap}
      data-testid="release-notes-history"
    >
      <Sparkles aria-hidden size={19} />
      <span>{useTexts().releaseNotes.cumulativeRange({ fromVersion, toVersion, count })}</span>
      <ChevronRight aria-hidden size={14} />
    </PressableBox>
  )
}

/** Notes count as seen once they have stood before the person, not when their tab was made. */
function useAcknowledgement(tabId: string, seen: ReleaseVersion | undefined): void {
  const isInFront = useAtomValue(activeTabIdProvider) === tabId
  const isVisible = useAtomValue(workspaceDestinationProvider) === 'fullscreen' && isInFront
  const acknowledged = useRef<ReleaseVersion>(undefined)
  useEffect(() => {
    const known = acknowledged.current
    if (!isVisible || !seen || (known && !isNewer(seen, known))) return
    acknowledged.current = seen
    void acknowledgeRelease(seen).then((isStored) => {
      if (!isStored && acknowledged.current === seen) acknowledged.current = known
    })
  }, [isVisible, seen])
}

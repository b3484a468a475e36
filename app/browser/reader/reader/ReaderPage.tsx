import { useAtomValue } from 'jotai'
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefCallback,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useMotionStyle } from '../../../design/motion/motion.ts'
import { describeErrorForUser } from '../../../l10n/error_messages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { onWindowCommand } from '../../pages/window_keys/window_keys.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { markedWords } from './marked_words.ts'
import styles from './ReaderPage.module.css'
import { ReaderTopBar } from './ReaderTopBar.tsx'
import { paperStyle } from './reader_look.ts'
import {
  readerPreferencesProvider,
  readerSaveFailureProvider,
  saveReaderPreferences,
} from './reader_records.ts'
import type { ReaderSession } from './reader_session.ts'
import { openArticleSearch } from './reader_sheets.tsx'
import { ScrolledPages } from './ScrolledPages.tsx'
import { TurnedPages, turnByKey } from './TurnedPages.tsx'

/** Lies over the web page of its tab, which goes on below. */
export function ReaderPage({ session }: { readonly session: ReaderSession }) {
  const state = useAtomValue(session.stateProvider)
  const { paper } = useAtomValue(readerPreferencesProvider)
  const screen = useKeyboard(session)
  useSearchKeys(session)
  useEffect(() => session.savePending, [session])
  const revealed = useMotionStyle([session.reveal], (share) => ({
    clipPath: share === 1 ? '' : `inset(0 0 ${(1 - share) * 100}% 0)`,
  }))
  const scanLine = useMotionStyle([session.reveal], (share) => ({
    top: `calc(${share * 100}% - 2px)`,
    visibility: share > 0 && share < 1 ? 'visible' : 'hidden',
  }))
  return (
    <section
      ref={screen}
      aria-label={session.article.article.title}
      className={styles.screen}
      {...paperStyle(paper)}
      data-testid="reader"
      tabIndex={-1}
      onKeyDown={(event) => {
        if (!event.defaultPrevented && pressKey(event, session)) event.preventDefault()
      }}
    >
      <div ref={revealed} className={styles.reader}>
        <ReaderTopBar session={session} />
        <SaveFailure />
        <PageArea session={session} />
      </div>
      <div ref={scanLine} aria-hidden className={styles.scanLine} data-testid="reader-scan-line" />
      {state.layoutError !== undefined && <OpenFailure session={session} error={state.layoutError} />}
    </section>
  )
}

function PageArea({ session }: { readonly session: ReaderSession }) {
  const { layout, page, query, isSelecting } = useAtomValue(session.stateProvider)
  const preferences = useAtomValue(readerPreferencesProvider)
  const area = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = area.current as HTMLElement
    const measure = () => session.layOut({ width: element.clientWidth, height: element.clientHeight })
    measure()
    const resizing = new ResizeObserver(measure)
    resizing.observe(element)
    return () => resizing.disconnect()
  }, [session])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads them by itself
  useEffect(() => session.layOut(), [session, preferences])
  const pages = layout && { session, layout, page, query }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys turn pages, and what a press does here has buttons of its own
    // biome-ignore lint/a11y/noStaticElementInteractions: the same
    <div
      ref={area}
      className={styles.area}
      data-flow={preferences.flow}
      data-selecting={isSelecting || undefined}
      onCopy={copyWords}
      onClick={(event) => press(event, session)}
      onAuxClick={(event) => press(event, session)}
    >
      {pages &&
        (pages.layout.format.look.flow === 'scroll' ? (
          <ScrolledPages {...pages} />
        ) : (
          <TurnedPages {...pages} isSelecting={isSelecting} />
        ))}
    </div>
  )
}

/** Paper and letters are the reader's own: a quotation must not bring them along into a letter. */
function copyWords(event: ClipboardEvent<HTMLElement>): void {
  const words = markedWords(event.currentTarget)
  // None would take the place of what has been copied before.
  if (words === '') return
  event.preventDefault()
  event.clipboardData.setData('text/plain', words)
}

/** On a link it follows that, at an edge it turns a page, and anywhere else it takes the bar away or brings it back. */
function press(event: MouseEvent<HTMLElement>, session: ReaderSession): void {
  const { target, clientX, currentTarget, button, ctrlKey, metaKey, detail } = event
  const link = target instanceof Element && target.closest<HTMLElement>('[data-link]')?.dataset.link
  if (link) {
    // The window itself follows none. The right button has a menu.
    event.preventDefault()
    if (button < 2) void session.openLink(link, { isBeside: button === 1 || ctrlKey || metaKey })
    return
  }
  if (button !== 0) return
  const { layout, isSelecting, hasWholeBar } = session.state
  if (!layout || isSelecting) return
  // It has marked words. The second press on a word does so too, and takes back what the first one did to the bar.
  if (detail !== 2 && !getSelection()?.isCollapsed) return
  const { left, width } = currentTarget.getBoundingClientRect()
  const { flow, margin } = layout.format.look
  const edge = flow === 'pages' ? Math.min(0.1, margin / width) : 0
  const place = (clientX - left) / width
  const isAtEnd = place > 1 - edge
  if (place < edge || isAtEnd) session.pager?.step(isAtEnd === session.isRightToLeft ? -1 : 1)
  else session.update({ hasWholeBar: !hasWholeBar })
}

function pressKey(event: KeyboardEvent, session: ReaderSession): boolean {
  const { target, key, ctrlKey, altKey, metaKey } = event
  if (ctrlKey || altKey || metaKey || !(target instanceof HTMLElement)) return false
  const { link } = target.dataset
  if (link && key === 'Enter') {
    void session.openLink(link)
    return true
  }
  return turnByKey(event, session)
}

/** Whoever comes to the reader goes on there, unless they are typing something else. */
function useKeyboard(session: ReaderSession): RefCallback<HTMLElement> {
  const isInFront = useAtomValue(activeTabIdProvider) === session.tab.id
  useEffect(() => {
    if (isInFront && !document.activeElement?.matches('input, textarea')) session.focus()
  }, [session, isInFront])
  return useCallback(
    (screen) => {
      session.screen = screen ?? undefined
    },
    [session],
  )
}

/** The keys that search a page search its article. */
function useSearchKeys(session: ReaderSession): void {
  const isInFront = useAtomValue(activeTabIdProvider) === session.tab.id
  useEffect(() => {
    if (!isInFront) return
    const search = () => openArticleSearch(session)
    const releases = [
      onWindowCommand('findInPage', search),
      onWindowCommand('findNext', search),
      onWindowCommand('findPrevious', search),
    ]
    return () => {
      for (const release of releases) release()
    }
  }, [session, isInFront])
}

function SaveFailure() {
  const texts = useTexts().browser.reader
  const failure = useAtomValue(readerSaveFailureProvider)
  if (failure === undefined) return undefined
  return (
    <div role="alert" className={styles.banner}>
      <span>{texts.saveFailed({ error: describeErrorForUser(failure) })}</span>
      <GlassActionButton
        label={texts.retry}
        height={32}
        cornerRadius={16}
        onPressed={() => void saveReaderPreferences().catch(() => {})}
      />
    </div>
  )
}

function OpenFailure({ session, error }: { readonly session: ReaderSession; readonly error: unknown }) {
  const texts = useTexts().browser.reader
  return (
    <div role="alert" className={styles.failure}>
      <p>{texts.readFailed({ error: describeErrorForUser(error) })}</p>
      <GlassActionButton label={texts.close} onPressed={() => void session.exit()} />
    </div>
  )
}

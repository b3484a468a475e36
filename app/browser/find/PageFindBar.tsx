import { useAtomValue } from 'jotai'
import { Check, ChevronDown, ChevronUp, CircleX, Search } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { SearchTextInput } from '../../design/controls/SearchTextInput.tsx'
import { FadeVisibility } from '../../design/motion/components/FadeVisibility.tsx'
import { softKeyboardHeightProvider } from '../../design/overlays/soft_keyboard.ts'
import { GlassSegmentBar } from '../../design/pieces/GlassSegmentBar.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { GlassDecoratedBox } from '../../design/surface/GlassDecoratedBox.tsx'
import { pair, type Texts, useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { pageAreaProvider, windowSizeProvider } from '../chrome/page_area.ts'
import { workspaceDestinationProvider } from '../scene/scene_state.ts'
import { barDistance, coveredByBar } from './bar_place.ts'
import styles from './PageFindBar.module.css'
import { browserPageFindProvider, browserPageFindService, type FindInPageState } from './page_find_service.ts'

/** Floats over the end of the page while somebody searches it. */
export function PageFindBar({ onClose }: { readonly onClose: () => void }) {
  const { isOpen, activeMatchTop = 0 } = useAtomValue(browserPageFindProvider)
  const isOverview = useAtomValue(workspaceDestinationProvider) === 'overview'
  const keyboardHeight = useAtomValue(softKeyboardHeightProvider)
  const { top, height } = useAtomValue(pageAreaProvider)
  const { height: windowHeight } = useAtomValue(windowSizeProvider)
  // The last words of a page can't be scrolled out from under the bar.
  const aboveMatch = activeMatchTop > height - coveredByBar ? height - activeMatchTop : 0
  const bottom = Math.max(keyboardHeight, windowHeight - top - height + aboveMatch) + barDistance
  return (
    <FadeVisibility visible={isOpen && !isOverview} className={styles.place} style={{ bottom }}>
      <div className={styles.bar} data-page-find data-testid="browser-page-find-surface">
        <CircleIconButton
          icon={Check}
          size={52}
          iconSize={20}
          glassStyle
          tooltip={pair('完成', 'Done')}
          data-testid="browser-page-find-dismiss"
          onPressed={onClose}
        />
        <FindField onClose={onClose} />
        <GlassSegmentBar
          items={[
            {
              key: 'browser-page-find-previous',
              icon: ChevronUp,
              label: pair('上一个', 'Previous Match'),
              onTap: () => void browserPageFindService.findNext(false),
            },
            {
              key: 'browser-page-find-next',
              icon: ChevronDown,
              label: pair('下一个', 'Next Match'),
              onTap: () => void browserPageFindService.findNext(true),
            },
          ]}
        />
      </div>
    </FadeVisibility>
  )
}

function FindField({ onClose }: { readonly onClose: () => void }) {
  const texts = useTexts().browser.pageFind
  const state = useAtomValue(browserPageFindProvider)
  const { query = '', presentedCount, isOpen } = state
  const [text, setText] = useState(query)
  const input = useRef<HTMLInputElement>(null)
  // Another tab has another search. What is typed here is trimmed there, and whoever types fast is farther already.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever it changes, the latest one counts
  useLayoutEffect(() => {
    const { query: latest = '' } = store.get(browserPageFindProvider)
    const field = input.current
    if (!field || field.value.trim() === latest) return
    setText(latest)
    // Written only when it is drawn, it would end the selection.
    field.value = latest
    if (document.activeElement === field) field.select()
  }, [query])
  useLayoutEffect(() => {
    if (!isOpen || presentedCount === 0) return
    input.current?.focus()
    input.current?.select()
  }, [isOpen, presentedCount])
  // Letters that are still to become a word would lead the page to places that nobody looks for.
  const isComposing = useRef(false)
  const search = (next: string) => {
    setText(next)
    if (!isComposing.current) void browserPageFindService.search(next)
  }
  const clear = () => {
    search('')
    input.current?.focus()
  }
  return (
    <GlassDecoratedBox cornerRadius={26} className={styles.field} fillColour="var(--raised-surface)">
      <Search aria-hidden size={18} />
      <SearchTextInput
        ref={input}
        placeholder={texts.placeholder}
        value={text}
        data-testid="browser-page-find-input"
        onChanged={search}
        onCompositionStart={() => {
          isComposing.current = true
          browserPageFindService.noteTyping()
        }}
        onCompositionEnd={({ currentTarget }) => {
          isComposing.current = false
          search(currentTarget.value)
        }}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Escape') {
            event.preventDefault()
            onClose()
          }
          if (event.key === 'Enter') void browserPageFindService.findNext(!event.shiftKey)
        }}
      />
      {text !== '' && (
        <>
          <span role="status" className={styles.status}>
            {statusOf(state, texts)}
          </span>
          <PressableBox
            className={styles.clear}
            borderRadius="50%"
            aria-label={pair('清除页内查找', 'Clear page search')}
            data-testid="browser-page-find-clear"
            onTap={clear}
          >
            <CircleX aria-hidden size={20} />
          </PressableBox>
        </>
      )}
    </GlassDecoratedBox>
  )
}

function statusOf(
  { isSupported, query, matchCount, activeMatchIndex = 0 }: FindInPageState,
  texts: Texts['browser']['pageFind'],
): string {
  if (!isSupported) return texts.unsupported
  if (query === undefined) return ''
  if (matchCount === undefined) return texts.finding
  return matchCount > 0 ? `${activeMatchIndex + 1}/${matchCount}` : texts.notFound
}

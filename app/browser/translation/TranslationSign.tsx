import { useAtomValue } from 'jotai'
import { Languages } from 'lucide-react'
import { useEffect, useState } from 'react'
import { isActive } from '../../ai/adaptation/workbench/adaptation_entry.ts'
import { currentAdaptationProvider } from '../../ai/adaptation/workbench/workbench.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { pageAreaProvider } from '../chrome/page_area.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { isSceneAtRestProvider } from '../scene/scene_state.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import styles from './TranslationSign.module.css'
import { showOriginalPage, translationPhaseProvider } from './translated_tabs.ts'

const shownMs = 6000

/** Says what is going on until the words in sight have come, and offers the way back for a while. */
export function TranslationSign() {
  const tabId = useAtomValue(activeTabIdProvider)
  const phase = useAtomValue(translationPhaseProvider)
  const hasLiveText = useAtomValue(presentationProvider).hasLiveText
  const isAtRest = useAtomValue(isSceneAtRestProvider)
  if (!tabId || !phase || !hasLiveText || !isAtRest) return null
  return <Sign key={tabId} tabId={tabId} isWaiting={phase === 'waiting'} />
}

function Sign({ tabId, isWaiting }: { readonly tabId: string; readonly isWaiting: boolean }) {
  const { left, top, width, height } = useAtomValue(pageAreaProvider)
  const adaptation = useAtomValue(currentAdaptationProvider)
  const hasPill = !useAtomValue(desktopLayoutProvider) && adaptation !== undefined && isActive(adaptation)
  const original = useTexts().notebookDetail.viewOriginal
  const [isOver, setIsOver] = useState(!isWaiting)
  useEffect(() => {
    if (isWaiting) return setIsOver(false)
    const timer = setTimeout(() => setIsOver(true), shownMs)
    return () => clearTimeout(timer)
  }, [isWaiting])
  return (
    <div
      className={styles.place}
      style={{ left, top, width, height }}
      inert={isOver}
      data-page-bars
      data-above-pill={hasPill || undefined}
    >
      <div
        className={styles.sign}
        data-waiting={isWaiting || undefined}
        data-over={isOver || undefined}
        data-testid="page-translation-sign"
      >
        <Languages aria-hidden size={16} />
        <span role="status">
          {isWaiting ? pair('正在翻译…', 'Translating…') : pair('已翻译', 'Translated')}
        </span>
        <button
          type="button"
          data-testid="page-translation-original"
          onClick={() => void showOriginalPage(tabId)}
        >
          {original}
        </button>
      </div>
    </div>
  )
}

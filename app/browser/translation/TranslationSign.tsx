import { type ExtractAtomValue, useAtomValue } from 'jotai'
import { Languages } from 'lucide-react'
import { useEffect, useState } from 'react'
import { isActive } from '../../ai/adaptation/workbench/adaptation_entry.ts'
import { currentAdaptationProvider } from '../../ai/adaptation/workbench/workbench.ts'
import { browserToastProvider } from '../../design/overlays/toasts.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { pageAreaProvider } from '../chrome/page_area.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { isSceneAtRestProvider } from '../scene/scene_state.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import styles from './TranslationSign.module.css'
import { showOriginalPage, translationPhaseProvider } from './translated_tabs.ts'

const shownMs = 6000

/**
 * Says what is going on until the words in sight have come, and for a while offers the way back; the same once all is
 * there.
 */
export function TranslationSign() {
  const tabId = useAtomValue(activeTabIdProvider)
  const phase = useAtomValue(translationPhaseProvider)
  const hasLiveText = useAtomValue(presentationProvider).hasLiveText
  const isAtRest = useAtomValue(isSceneAtRestProvider)
  if (!tabId || !phase || !hasLiveText || !isAtRest) return null
  return <Sign key={tabId} tabId={tabId} phase={phase} />
}

type Phase = NonNullable<ExtractAtomValue<typeof translationPhaseProvider>>

const words = {
  begun: () => pair('正在翻译…', 'Translating…'),
  inSight: () => pair('正在翻译其余内容…', 'Translating the rest…'),
  whole: () => pair('已翻译', 'Translated'),
  paused: () => pair('已翻译部分内容', 'Partly translated'),
}

function Sign({ tabId, phase }: { readonly tabId: string; readonly phase: Phase }) {
  const { left, top, width, height } = useAtomValue(pageAreaProvider)
  const adaptation = useAtomValue(currentAdaptationProvider)
  const isNarrow = !useAtomValue(desktopLayoutProvider)
  const hasPill = isNarrow && adaptation !== undefined && isActive(adaptation)
  // There, messages lie where the sign is.
  const isCovered = useAtomValue(browserToastProvider).length > 0 && isNarrow
  const original = useTexts().notebookDetail.viewOriginal
  const [seen, setSeen] = useState<Phase | undefined>(phase === 'paused' ? undefined : phase)
  const isOver = isCovered || (phase !== 'begun' && phase === seen)
  useEffect(() => {
    if (phase === 'begun') return setSeen(undefined)
    const timer = setTimeout(() => setSeen(phase), shownMs)
    return () => clearTimeout(timer)
  }, [phase])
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
        data-phase={phase}
        data-over={isOver || undefined}
        data-testid="page-translation-sign"
      >
        <Languages aria-hidden size={16} />
        <span role="status">{words[phase]()}</span>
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

import { useAtomValue } from 'jotai'
import { Scan } from 'lucide-react'
import { useEffect, useState } from 'react'
import { FadeVisibility } from '../../../design/motion/components/FadeVisibility.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ImmersiveOverlay.module.css'
import { exitImmersiveMode, immersiveModeProvider } from './immersive_mode.ts'

/** Two seconds after the engine's own notice has gone, which stands above it and speaks only of a key. */
const noticeMs = 6000

/** What is left of our screens while a page has all of it: for a moment, how to get them back. */
export function ImmersiveOverlay() {
  const isOn = useAtomValue(immersiveModeProvider)
  const texts = useTexts().browser.pageMenu
  const [isNoticeShown, setIsNoticeShown] = useState(false)
  useEffect(() => {
    setIsNoticeShown(isOn)
    if (!isOn) return
    const timer = setTimeout(() => setIsNoticeShown(false), noticeMs)
    return () => clearTimeout(timer)
  }, [isOn])
  return (
    <>
      {isOn && (
        <button
          type="button"
          className={styles.exit}
          aria-label={texts.immersiveMode.exit}
          data-testid="workspace-immersive-exit"
          onClick={() => void exitImmersiveMode()}
        />
      )}
      <FadeVisibility visible={isNoticeShown} className={styles.place}>
        <div role="status" className={styles.notice}>
          <span className={styles.icon}>
            <Scan size={21} aria-hidden />
          </span>
          <span className={styles.texts}>
            <strong>{texts.actions.immersiveMode}</strong>
            <span>{texts.immersiveMode.exitHint}</span>
          </span>
        </div>
      </FadeVisibility>
    </>
  )
}

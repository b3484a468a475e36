import { Lock, ShieldCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import { playSelectionHaptic } from '../../../design/haptics.ts'
import { ViewSwitcher } from '../../../design/motion/components/ViewSwitcher.tsx'
import { easeOut, easeOutCubic, useAnimatedValue, useWhile } from '../../../design/motion/motion.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './BrowserDemoCard.module.css'

const sites = [
  { domain: 'museum.blog', blocked: 12, lines: [1, 0.72, 0.5] },
  { domain: 'daily.news', blocked: 8, lines: [0.85, 0.6, 0.95, 0.42] },
] as const

/** A small browser to try out: two tabs, and what is kept away from each of them. */
export function BrowserDemoCard() {
  const texts = useTexts().onboarding.browser
  const [selected, setSelected] = useState(0)
  const { domain, blocked, lines } = sites[selected] ?? sites[0]
  const counter = useAnimatedValue(0)
  const count = useWhile(counter, Math.round)
  useEffect(() => {
    void counter.animateTo(blocked, { durationMs: 900, curve: easeOut })
  }, [counter, blocked])
  const select = (index: number) => {
    if (index === selected) return
    playSelectionHaptic()
    setSelected(index)
  }
  return (
    <div className={styles.browser} data-testid="onboarding-browser-demo">
      <div className={styles.tabs}>
        {sites.map((site, index) => (
          <button
            key={site.domain}
            type="button"
            aria-pressed={index === selected}
            data-testid={`onboarding-browser-tab-${index}`}
            onClick={() => select(index)}
          >
            {site.domain}
          </button>
        ))}
      </div>
      <div className={styles.address}>
        <Lock size={13} aria-hidden />
        <ViewSwitcher viewKey={domain} timing={{ durationMs: 200 }}>
          {domain}
        </ViewSwitcher>
      </div>
      <div className={styles.blocked}>
        <ShieldCheck size={16} aria-hidden />
        {texts.trackersBlocked({ count })}
      </div>
      <ViewSwitcher
        aria-hidden
        className={styles.page}
        viewKey={domain}
        timing={{ durationMs: 250, curve: easeOutCubic, from: { translate: '0 12%' } }}
      >
        <div className={styles.lines} data-testid={`skeleton-${domain}`}>
          {lines.map((width) => (
            <i key={width} style={{ width: `${width * 100}%` }} />
          ))}
        </div>
      </ViewSwitcher>
    </div>
  )
}

import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SliverReveal } from '../../../design/motion/components/SliverReveal.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { UserScriptManifest } from '../../../userscripts/runtime/user_script_records.ts'
import { readDeviceEnvironment } from '../../pages/lifecycle/device_environment.ts'
import { diagnosticsReportText, type UserScriptDiagnostics } from './diagnostics.ts'
import styles from './UserScriptDiagnosticsPanel.module.css'

interface UserScriptDiagnosticsPanelProps {
  readonly diagnostics: UserScriptDiagnostics
  readonly manifest: UserScriptManifest
}

/** Why a script doesn't do what it should, in a line; unfolded, in full. */
export function UserScriptDiagnosticsPanel({ diagnostics, manifest }: UserScriptDiagnosticsPanelProps) {
  const texts = useTexts().browser.userScripts
  const [isExpanded, setIsExpanded] = useState(false)
  /** So many entries were there when they were copied: with another one, it is no longer all. */
  const [copiedCount, setCopiedCount] = useState<number>()
  const { severity, summary, entries } = diagnostics
  const { id } = manifest
  const toggle = () => {
    setIsExpanded(!isExpanded)
    if (isExpanded) setCopiedCount(undefined)
  }
  const copy = async () => {
    const { platform, osVersion } = await readDeviceEnvironment()
    const system = `${platform} / ${osVersion}`
    await navigator.clipboard.writeText(diagnosticsReportText(diagnostics, manifest, system, texts))
    setCopiedCount(entries.length)
  }
  return (
    <div className={styles.panel} data-severity={severity}>
      <p className={styles.banner} data-testid={`userscript-diagnostic-banner-${id}`}>
        <span className={styles.dot} />
        {summary}
      </p>
      <PressableBox
        onTap={toggle}
        className={styles.toggle}
        aria-expanded={isExpanded}
        data-testid={`userscript-diagnostics-toggle-${id}`}
      >
        {texts.diagnosticDetailsCount({ count: entries.length })}
        <ChevronDown aria-hidden size={14} className={styles.chevron} />
      </PressableBox>
      <SliverReveal isOpen={isExpanded}>
        <div className={styles.details} data-testid={`userscript-diagnostics-body-${id}`}>
          {entries.map((entry, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same error may come twice
            <section key={index}>
              <h4>{`${entry.stage} · [${entry.code}]`}</h4>
              {(entries.length > 1 || entry.summary !== summary) && <p>{entry.summary}</p>}
              {entry.detail && <pre>{entry.detail}</pre>}
            </section>
          ))}
          <GlassActionButton
            label={copiedCount === entries.length ? texts.diagnosticCopied : texts.diagnosticCopyDetails}
            height={36}
            onPressed={() => void copy()}
            data-testid={`userscript-copy-diagnostics-${id}`}
          />
        </div>
      </SliverReveal>
    </div>
  )
}

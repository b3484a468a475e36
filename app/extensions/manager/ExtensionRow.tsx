import { useAtomValue } from 'jotai'
import { ArrowDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { type Texts, useTexts } from '../../l10n/l10n.ts'
import {
  extensionInstallsProvider,
  isUnderWay,
  type WorkspaceExtensionInstall,
} from '../installs/installs.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { ProgressRing } from '../look/ProgressRing.tsx'
import styles from './ExtensionRow.module.css'

interface ExtensionRowProps {
  readonly id: string
  readonly name: string
  readonly icon: Uint8Array
  readonly subtitle: string
  /** Puts a dot of that colour before the subtitle. */
  readonly tone?: 'warning' | 'failed' | undefined
  /** While this one is being installed, the row shows how far it is. */
  readonly extensionId?: string
  readonly isDimmed?: boolean
  readonly trailing?: ReactNode
  readonly onTap: () => void
  readonly 'data-testid'?: string
}

/** An extension in a list. */
export function ExtensionRow({
  id,
  name,
  icon,
  subtitle,
  tone,
  extensionId = '',
  isDimmed = false,
  trailing,
  onTap,
  ...rest
}: ExtensionRowProps) {
  const texts = useTexts().browser.extensions
  const install = useAtomValue(extensionInstallsProvider).get(extensionId)
  const isInstalling = isUnderWay(install)
  return (
    <div className={styles.row} data-dimmed={isDimmed || undefined} data-testid={rest['data-testid']}>
      <PressableBox className={styles.main} borderRadius={20} aria-label={name} onTap={onTap}>
        <ExtensionIcon {...{ id, name, icon }} size={44} framed />
        <span className={styles.texts}>
          <strong>{name}</strong>
          <span data-tone={isInstalling ? undefined : tone}>
            {install && isInstalling ? progressText(install, texts) : subtitle}
          </span>
        </span>
      </PressableBox>
      {install && isInstalling ? (
        <ProgressRing fraction={fractionOf(install)} size={32} icon={ArrowDown} />
      ) : (
        trailing
      )}
    </div>
  )
}

function fractionOf(install: WorkspaceExtensionInstall): number | undefined {
  if (install.stage !== 'running' || install.progress.completed) return undefined
  const { receivedBytes, totalBytes = 0 } = install.progress
  return totalBytes > 0 ? Math.min(receivedBytes / totalBytes, 1) : undefined
}

function progressText(install: WorkspaceExtensionInstall, texts: Texts['browser']['extensions']): string {
  if (install.stage === 'running' && install.progress.completed) return texts.installingCompact
  const fraction = fractionOf(install)
  return fraction === undefined
    ? texts.downloadingCompact
    : texts.downloadingPercent({ percent: Math.floor(fraction * 100) })
}

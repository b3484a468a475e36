import { FileCode, Pencil, Play, RefreshCw, Trash2 } from 'lucide-react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSwitch } from '../../../design/controls/GlassSwitch.tsx'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { pair, useTexts } from '../../../l10n/l10n.ts'
import {
  displayName,
  displaySummary,
  type UserScriptManifest,
} from '../../../userscripts/runtime/user_script_records.ts'
import type { FailedRun, UserScriptMenuCommand } from '../api/script_pages.ts'
import { buildUserScriptDiagnostics } from './diagnostics.ts'
import { UserScriptDiagnosticsPanel } from './UserScriptDiagnosticsPanel.tsx'
import styles from './UserScriptListItem.module.css'

interface UserScriptListItemProps {
  readonly manifest: UserScriptManifest
  readonly isBusy: boolean
  /** Of this script, in the page in front. */
  readonly failedRuns: readonly FailedRun[]
  readonly menuCommands: readonly UserScriptMenuCommand[]
  readonly onToggle: (isOn: boolean) => void
  readonly onEdit: () => void
  readonly onDelete: () => void
  readonly onSync: () => void
  readonly onCommand: (command: UserScriptMenuCommand) => void
}

export function UserScriptListItem(props: UserScriptListItemProps) {
  const { manifest, isBusy, failedRuns, menuCommands, onToggle, onEdit, onDelete, onSync, onCommand } = props
  const texts = useTexts().browser.userScripts
  const { id, enabled, healthStatus, hasDraft, pathLabel } = manifest
  const diagnostics = buildUserScriptDiagnostics(manifest, failedRuns, texts)
  const isPending = healthStatus === 'pendingRemote' || healthStatus === 'pendingAssets'
  const needsFixing =
    healthStatus === 'draft' || healthStatus === 'error' || hasDraft || diagnostics?.hasRuntimeFailures
  const hasUpdate = hasDraft && pathLabel !== undefined
  const editText = needsFixing ? texts.editAndFix : texts.edit
  const canSwitch = !isBusy && (enabled || healthStatus === 'healthy' || healthStatus === 'pendingAssets')
  const whenFree = (action: () => void) => (isBusy ? undefined : action)
  return (
    <div data-testid={`userscript-item-${id}`}>
      <SettingsSection>
        <div>
          <div className={styles.head}>
            <SettingsRow
              title={displayName(manifest)}
              subtitle={subtitleOf(manifest)}
              subtitleMaxLines={3}
              leading={<FileCode aria-hidden size={20} />}
              onTap={onEdit}
            />
            <GlassSwitch
              value={enabled}
              onChanged={canSwitch ? onToggle : undefined}
              label={displayName(manifest)}
              data-testid={`userscript-switch-${id}`}
            />
          </div>
          {diagnostics && <UserScriptDiagnosticsPanel diagnostics={diagnostics} manifest={manifest} />}
          <div className={styles.actions}>
            {isPending && (
              <GlassActionButton
                icon={RefreshCw}
                label={texts.syncNow}
                width="100%"
                height={40}
                className={styles.wide ?? ''}
                onPressed={whenFree(onSync)}
                data-testid={`userscript-sync-${id}`}
              />
            )}
            <GlassActionButton
              icon={Pencil}
              label={hasUpdate ? pair('查看新版本', 'Read New Version') : editText}
              width="100%"
              height={40}
              onPressed={whenFree(onEdit)}
              data-testid={`userscript-edit-${id}`}
            />
            <GlassActionButton
              icon={Trash2}
              label={texts.delete}
              width="100%"
              height={40}
              onPressed={whenFree(onDelete)}
              data-testid={`userscript-delete-${id}`}
            />
          </div>
        </div>
        {menuCommands.map((command) => (
          <SettingsRow
            key={command.key}
            title={command.caption}
            subtitle={command.title}
            leading={<Play aria-hidden size={16} />}
            onTap={() => onCommand(command)}
            data-testid={`userscript-command-${id}-${command.key}`}
          />
        ))}
      </SettingsSection>
    </div>
  )
}

function subtitleOf(manifest: UserScriptManifest): string | undefined {
  const shown = [manifest.version, displaySummary(manifest)].filter(Boolean)
  return shown.length > 0 ? shown.join(' · ') : manifest.pathLabel || undefined
}

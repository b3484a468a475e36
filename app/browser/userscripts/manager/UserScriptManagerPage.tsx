import { useAtomValue } from 'jotai'
import { Plus, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { findByWords } from '../../../../protocol/find_by_words.ts'
import { GlassNavPage } from '../../../design/bars/GlassNavPage.tsx'
import { GlassTopBarAction } from '../../../design/bars/GlassTopBarAction.tsx'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { pushPage } from '../../../design/routes/pages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import {
  displayName,
  displaySummary,
  type UserScriptManifest,
} from '../../../userscripts/runtime/user_script_records.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { runUserScriptMenuCommand } from '../api/script_host.ts'
import { scriptsInTabProvider, type UserScriptMenuCommand } from '../api/script_pages.ts'
import { addUserScript } from './add_script.tsx'
import {
  checkUserScriptUpdates,
  confirmAndRemoveUserScript,
  editUserScript,
  runManagerAction,
} from './manager_actions.tsx'
import { ScriptFailure } from './ScriptFailure.tsx'
import { UserScriptListItem } from './UserScriptListItem.tsx'
import styles from './UserScriptManagerPage.module.css'
import { loadUserScripts, setUserScriptEnabled, userScriptListProvider } from './userscript_list.ts'

/** As a page of its own. Resolves when the person has left it. */
export function openUserScriptManager(): Promise<void> {
  return pushPage(() => <UserScriptManagerPage />)
}

function useActions() {
  const texts = useTexts().browser.userScripts
  const { isBusy } = useAtomValue(userScriptListProvider)
  const check = {
    icon: RefreshCw,
    label: isBusy ? texts.checkingUpdates : texts.checkUpdates,
    run: isBusy ? undefined : () => void runManagerAction(checkUserScriptUpdates),
    key: 'userscript-check-updates',
  }
  const add = {
    icon: Plus,
    label: texts.add,
    run: () => void runManagerAction(addUserScript),
    key: 'userscript-add',
  }
  return [check, add]
}

function UserScriptManagerPage() {
  const page = useGlassModal()
  const actions = useActions()
  return (
    <GlassNavPage
      title={useTexts().browser.userScripts.title}
      onBack={() => page.close()}
      closeKey="userscript-manager-close"
      contentInset={16}
      contentWidth={672}
      trailing={
        <div className={styles.bar}>
          {actions.map(({ icon, label, run, key }) => (
            <GlassTopBarAction key={key} icon={icon} label={label} onTap={run} data-testid={key} />
          ))}
        </div>
      }
      data-testid="userscript-manager"
    >
      <ManagerContent />
    </GlassNavPage>
  )
}

/** Inside the settings. */
export function EmbeddedUserScriptManager() {
  const actions = useActions()
  return (
    <div data-testid="browser-plugin-manager-embedded">
      <div className={styles.actions}>
        {actions.map(({ icon, label, run, key }) => (
          <GlassActionButton
            key={key}
            icon={icon}
            label={label}
            width="100%"
            onPressed={run}
            data-testid={key}
          />
        ))}
      </div>
      <ManagerContent />
    </div>
  )
}

function ManagerContent() {
  const texts = useTexts().browser.userScripts
  const { scripts, error, isBusy } = useAtomValue(userScriptListProvider)
  const [search, setSearch] = useState('')
  const tabId = useAtomValue(activeTabIdProvider) ?? ''
  const { menuCommands, failedRuns } = useAtomValue(scriptsInTabProvider)(tabId)
  useEffect(() => void loadUserScripts(), [])

  const runCommand = (command: UserScriptMenuCommand) =>
    void runManagerAction(() => {
      runUserScriptMenuCommand(tabId, command)
      // In the page it may show something, or ask.
      if (command.autoClose) glassModalStack.closeAll()
    })
  const found = scripts && findByWords(scripts, search, textsOf)
  return (
    <div className={styles.content} data-testid="browser-plugin-manager-content">
      {found ? (
        <>
          <GlassSearchField
            placeholder={texts.search}
            value={search}
            onChanged={setSearch}
            inputKey="userscript-search"
          />
          {found.length === 0 && (
            <p className={styles.empty}>
              <Phrase>{texts.empty}</Phrase>
            </p>
          )}
          {found.map((manifest) => (
            <UserScriptListItem
              key={manifest.id}
              manifest={manifest}
              isBusy={isBusy}
              failedRuns={failedRuns.filter(({ scriptId }) => scriptId === manifest.id)}
              menuCommands={menuCommands.filter(({ scriptId }) => scriptId === manifest.id)}
              onToggle={(isOn) => void runManagerAction(() => setUserScriptEnabled(manifest.id, isOn))}
              onEdit={() => void runManagerAction(() => editUserScript(manifest))}
              onDelete={() => void runManagerAction(() => confirmAndRemoveUserScript(manifest))}
              onSync={() => void runManagerAction(checkUserScriptUpdates)}
              onCommand={runCommand}
            />
          ))}
        </>
      ) : error !== undefined ? (
        <ScriptFailure error={error} onRetry={() => void loadUserScripts()} />
      ) : (
        <Spinner />
      )}
    </div>
  )
}

function textsOf(manifest: UserScriptManifest): readonly string[] {
  return [displayName(manifest), displaySummary(manifest) ?? '']
}

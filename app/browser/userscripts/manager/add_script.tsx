import { ChevronRight, FileCode, Folder, Globe, Link } from 'lucide-react'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { chooseFile } from '../../../platform/choose_file.ts'
import { startRecord } from '../../../platform/start_record.ts'
import { store } from '../../../platform/store.ts'
import { activeWindowProvider, openTab } from '../../workspace/workspace.ts'
import { userScriptTemplate } from './template.ts'
import { openUserScriptEditor, openUserScriptEditorFor } from './UserScriptEditorPage.tsx'
import { askForScriptLink } from './UserScriptLinkDialog.tsx'
import { interrupted } from './userscript_repository.ts'

const sources = { editor: FileCode, link: Link, greasyFork: Globe, file: Folder } as const
type UserScriptSource = keyof typeof sources

/** Whatever it is, the person reads it in the editor before it is installed. */
export async function addUserScript(): Promise<void> {
  const source = await showGlassSheet<UserScriptSource>(() => ({
    title: currentTranslations().browser.userScripts.newScript,
    children: (
      <div style={{ padding: '0 16px 16px' }}>
        <SourceList />
      </div>
    ),
  }))
  if (source) await begin[source]()
}

function SourceList() {
  const texts = useTexts().browser.userScripts
  const dismiss = useDismissEnclosingSheet()
  const offered = (Object.keys(sources) as UserScriptSource[]).filter(
    (source) => source !== 'greasyFork' || startRecord.services?.userscripts,
  )
  return (
    <SettingsSection>
      {offered.map((source) => {
        const Icon = sources[source]
        return (
          <SettingsRow
            key={source}
            title={texts[source]}
            leading={<Icon aria-hidden size={20} />}
            trailing={<ChevronRight aria-hidden size={16} />}
            onTap={() => void dismiss(source)}
            data-testid={`userscript-add-${source}`}
          />
        )
      })}
    </SettingsSection>
  )
}

const begin: Readonly<Record<UserScriptSource, () => Promise<void>>> = {
  editor: () => openUserScriptEditor({ loadSource: userScriptTemplate }),
  async link() {
    const link = await askForScriptLink()
    if (link !== undefined) await openUserScriptEditorFor(link)
  },
  async greasyFork() {
    const window = store.get(activeWindowProvider)
    const url = `${startRecord.services?.userscripts}/scripts`
    const opened = window && (await openTab({ windowId: window.id, url, focus: true }))
    if (opened?.outcome !== 'success') throw interrupted()
    glassModalStack.closeAll()
  },
  async file() {
    const file = await chooseFile('.js,text/javascript,application/javascript,text/plain')
    if (file) await openUserScriptEditor({ loadSource: () => file.text() })
  },
}

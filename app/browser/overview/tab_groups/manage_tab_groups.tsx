import { Layers } from 'lucide-react'
import { TitleEditorSheet } from '../../../design/form/TitleEditorSheet.tsx'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { closeWindow, renameWindow, sayFailure, type WorkspaceWindow } from '../../workspace/workspace.ts'
import { TabGroupsSheet } from './TabGroupsSheet.tsx'
import { longestGroupName } from './tab_groups.ts'

const texts = () => currentTranslations().browser

/** Groups get other names there, or go. */
export function manageTabGroups(): Promise<void> {
  return showGlassSheet(() => ({
    title: texts().tabOverview.manageTabGroups,
    showCloseButton: true,
    children: <TabGroupsSheet onRename={askForName} onRemove={remove} />,
  }))
}

async function askForName({ id, name = '' }: WorkspaceWindow): Promise<void> {
  await showGlassSheet(() => ({
    label: texts().bookmarks.rename,
    children: (
      <TitleEditorSheet
        title={texts().bookmarks.rename}
        description={name}
        label={texts().bookmarks.name}
        initialText={name}
        saveLabel={texts().bookmarks.save}
        leading={<Layers aria-hidden size={28} />}
        maxLength={longestGroupName}
        keyPrefix="tab-group-name"
        onSave={(newName) => void sayFailure(renameWindow(id, newName))}
      />
    ),
  }))
}

async function remove({ id, name, tabIds }: WorkspaceWindow): Promise<void> {
  const { length: count } = tabIds
  const isWanted =
    count === 0 ||
    (await showGlassConfirmDialog(() => ({
      title: pair(`删除「${name}」？`, `Delete "${name}"?`),
      message: pair(
        `其中的 ${count} 个标签页也会一并关闭。`,
        `Its ${count === 1 ? 'tab' : `${count} tabs`} will be closed too.`,
      ),
      confirm: { label: texts().bookmarks.delete, isDestructive: true, testId: 'tab-group-delete-confirm' },
    })))
  if (isWanted) await sayFailure(closeWindow(id))
}

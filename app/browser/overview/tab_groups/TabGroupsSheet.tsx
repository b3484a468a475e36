import { useAtomValue } from 'jotai'
import { Layers, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { PageListRow } from '../../../design/lists/PageListRow.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import styles from './TabGroupsSheet.module.css'
import { tabGroupsProvider } from './tab_groups.ts'

interface TabGroupsSheetProps {
  readonly onRename: (group: WorkspaceWindow) => Promise<void>
  readonly onRemove: (group: WorkspaceWindow) => Promise<void>
}

export function TabGroupsSheet({ onRename, onRemove }: TabGroupsSheetProps) {
  const { tabOverview, bookmarks } = useTexts().browser
  const groups = useAtomValue(tabGroupsProvider)
  const dismiss = useDismissEnclosingSheet()
  const isEmpty = groups.length === 0
  useEffect(() => {
    if (isEmpty) void dismiss()
  }, [isEmpty, dismiss])
  return (
    <div className={styles.groups}>
      {groups.map((group) => (
        <PageListRow
          key={group.id}
          isCompact
          title={group.name ?? ''}
          subtitle={tabOverview.tabCount({ count: group.tabIds.length })}
          leading={<Layers aria-hidden size={22} />}
          onTap={() => void onRename(group)}
          trailing={
            <CircleIconButton
              icon={Trash2}
              iconSize={18}
              background="transparent"
              tooltip={`${bookmarks.delete}: ${group.name}`}
              data-testid={`tab-group-delete-${group.id}`}
              onPressed={() => void onRemove(group)}
            />
          }
          data-testid={`tab-group-${group.id}`}
        />
      ))}
    </div>
  )
}

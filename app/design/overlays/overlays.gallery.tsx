import { Check, Share2 } from 'lucide-react'
import { pair } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { PressableBox } from '../press/PressableBox.tsx'
import { showGlassSheet } from './GlassPopupSheet.tsx'
import { showGlassAlert, showGlassConfirmDialog } from './glass_alert.tsx'
import { useDismissEnclosingSheet } from './sheet_scope.ts'
import { showBrowserToast } from './toasts.ts'

const confirmDelete = () =>
  showGlassConfirmDialog(() => ({
    title: pair('删除这个书签文件夹？', 'Delete this bookmark folder?'),
    message: pair('其中的 12 个书签也会一起删除。', 'The 12 bookmarks in it are deleted too.'),
    confirm: { label: pair('删除', 'Delete'), isDestructive: true, testId: 'confirm-delete' },
  }))

const askForSignIn = () =>
  showGlassAlert(() => ({
    title: pair('登录已过期', 'Session expired'),
    actions: [
      { label: pair('帮助', 'Help') },
      { label: pair('稍后', 'Later') },
      { label: pair('重新登录', 'Sign in') },
    ],
  }))

const openSheet = () =>
  showGlassSheet(() => ({ title: pair('书签', 'Bookmark'), showCloseButton: true, children: <Fields /> }))

const openList = () =>
  showGlassSheet(() => ({
    presentation: 'bottomAnchored',
    label: pair('历史记录', 'History'),
    children: Array.from({ length: 30 }, (_, row) => (
      <PressableBox
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change
        key={row}
        style={{ padding: '12px 20px' }}
        data-testid={`row-${row}`}
        onTap={() => showBrowserToast(Check, `${row + 1}`)}
      >
        {pair(`第 ${row + 1} 项`, `Entry ${row + 1}`)}
      </PressableBox>
    )),
  }))

function Fields() {
  const dismissEnclosingSheet = useDismissEnclosingSheet()
  return (
    <div style={{ display: 'grid', gap: 12, padding: '0 20px' }}>
      <input data-testid="sheet-field" placeholder={pair('名称', 'Name')} />
      <GlassActionButton
        width="100%"
        data-testid="ask-from-sheet"
        onPressed={confirmDelete}
        label={pair('删除…', 'Delete…')}
      />
      <GlassActionButton
        width="100%"
        background="var(--action)"
        onPressed={() => void dismissEnclosingSheet('saved')}
        label={pair('保存', 'Save')}
      />
    </div>
  )
}

function Overlays() {
  return (
    <Example title="showGlassAlert, showGlassConfirmDialog, showGlassSheet, showBrowserToast">
      <GlassActionButton data-testid="open-confirm" onPressed={confirmDelete} label="Confirm" />
      <GlassActionButton data-testid="open-alert" onPressed={askForSignIn} label="Alert" />
      <GlassActionButton data-testid="open-sheet" onPressed={openSheet} label="Sheet" />
      <GlassActionButton data-testid="open-list" onPressed={openList} label="List" />
      <GlassActionButton
        data-testid="open-toast"
        label="Toast"
        onPressed={() => showBrowserToast(Check, pair('已记录这条建议', 'Suggestion recorded'))}
      />
      <GlassActionButton
        data-testid="open-action-toast"
        label="Toast with action"
        onPressed={() =>
          showBrowserToast(Share2, pair('此网页想打开其他应用', 'This page wants to open another app'), {
            action: { label: pair('打开', 'Open'), onPressed: () => {} },
            closeTestId: 'close-toast',
          })
        }
      />
    </Example>
  )
}

export const overlaysSection: GallerySection = { name: 'overlays', title: 'Overlays', Content: Overlays }

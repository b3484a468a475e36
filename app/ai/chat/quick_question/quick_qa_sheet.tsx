import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { dismissGlassModal, isGlassModalOpen } from '../../../design/overlays/overlay_stack.ts'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { ChatPage } from './ChatPage.tsx'
import styles from './quick_question.module.css'

const sheetId = 'quick-qa-panel'

/** Over the page of a window that has no room for a panel beside it. */
export function toggleQuickQaSheet(): void {
  if (isGlassModalOpen(sheetId)) dismissGlassModal(sheetId)
  else
    void showGlassSheet(
      () => ({
        label: 'Vexlan AI',
        scrollable: false,
        keepsText: true,
        backgroundGradient: 'linear-gradient(var(--chat-background), var(--chat-background))',
        children: <SheetContent />,
      }),
      { id: sheetId },
    )
}

function SheetContent() {
  const dismiss = useDismissEnclosingSheet()
  return (
    <div className={styles.sheet} data-own-drag="" data-testid={sheetId}>
      <ChatPage startsOnConversation takesKeyboard hasCloseButton onClose={() => void dismiss()} />
    </div>
  )
}

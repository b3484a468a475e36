import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import { ChatPage } from './ChatPage.tsx'
import styles from './quick_question.module.css'

/** The chat in the middle of a wide window. */
export function QuickQaPopover() {
  const modal = useGlassModal()
  return (
    <GlassSurface
      cornerRadius={16}
      colour="var(--chat-background)"
      className={styles.popover}
      role="dialog"
      aria-label="Vexlan AI"
    >
      <ChatPage takesKeyboard onClose={() => modal.close(undefined, 'user')} />
    </GlassSurface>
  )
}

import { useLayoutEffect } from 'react'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import { ChatPage } from './ChatPage.tsx'
import styles from './quick_question.module.css'

/** The chat in the middle of a wide window. */
export function QuickQaPopover() {
  const modal = useGlassModal()
  useLayoutEffect(() => {
    const { style } = document.documentElement
    // Below it, not over its field.
    style.setProperty('--toast-room', '16px')
    return () => void style.removeProperty('--toast-room')
  }, [])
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

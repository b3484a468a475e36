import { useAtomValue } from 'jotai'
import { Search } from 'lucide-react'
import { GlassSurface } from '../../design/surface/GlassSurface.tsx'
import { AddressInput } from './AddressInput.tsx'
import styles from './DesktopSpotlightPanel.module.css'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'
import { SpotlightSuggestionList } from './SpotlightSuggestionList.tsx'

const listId = 'browser-spotlight-suggestions'

export function DesktopSpotlightPanel({ editor }: { readonly editor: OmniboxEditController }) {
  const text = useAtomValue(editor.textProvider)
  return (
    <GlassSurface glass cornerRadius={22} className={styles.panel}>
      <div className={styles.header}>
        <Search size={18} aria-hidden />
        <AddressInput
          editor={editor}
          className={styles.input}
          data-testid="browser-spotlight-address-field"
          data-autofocus
          listId={text === '' ? undefined : listId}
        />
      </div>
      <SpotlightSuggestionList id={listId} editor={editor} />
    </GlassSurface>
  )
}

import { dismissGlassModal, isGlassModalOpen, showGlassModal } from '../../design/overlays/overlay_stack.ts'
import { addressEditor, submitInFront } from './address_bar.ts'
import { DesktopSpotlightPanel } from './DesktopSpotlightPanel.tsx'
import { OmniboxEditController } from './omnibox_edit_controller.ts'
import { spotlightRows } from './suggestion_rows.ts'

const spotlightId = 'browser-desktop-spotlight'

const editor = new OmniboxEditController({
  submit(text) {
    dismissGlassModal(spotlightId)
    void submitInFront(text)
  },
  rows: spotlightRows,
  onEscape: () => dismissGlassModal(spotlightId),
})

/** A field in the middle of the window that searches everything. Asked for once more, it goes. */
export function toggleSpotlight(): void {
  if (isGlassModalOpen(spotlightId)) dismissGlassModal(spotlightId)
  else openSpotlight()
}

function openSpotlight(): void {
  addressEditor.endEditing()
  editor.setCommittedText('')
  void showGlassModal(() => <DesktopSpotlightPanel editor={editor} />, {
    id: spotlightId,
    presentation: 'panel',
  })
}

import { closeWithoutGivingBack } from '../../design/overlays/layer_focus.ts'
import { dismissGlassModal, glassModalStack, isGlassModalOpen } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { desktopPanels, openDesktopPanel } from '../chrome/desktop_panels.ts'
import { workspaceDestinationProvider } from '../scene/scene_state.ts'
import { addressEditor, submitAt } from './address_bar.ts'
import { DesktopSpotlightPanel } from './DesktopSpotlightPanel.tsx'
import { OmniboxEditController } from './omnibox_edit_controller.ts'
import { spotlightRows } from './suggestion_rows.ts'

const spotlightId = 'browser-desktop-spotlight'

const editor = new OmniboxEditController({
  submit(text, meaning, place) {
    if (place !== 'behind') dismissGlassModal(spotlightId)
    // Among the cards nobody means the page that they came from.
    const isOverview = store.get(workspaceDestinationProvider) === 'overview'
    void submitAt(isOverview && place === 'here' ? 'newTab' : place, text, meaning)
  },
  rows: (state) => ({ rows: spotlightRows(state) }),
  onEscape: () => dismissGlassModal(spotlightId),
})

desktopPanels.add(spotlightId, {
  render: () => <DesktopSpotlightPanel editor={editor} />,
  toggles: true,
  takesPlaceOf: 'browser-desktop-quick-qa',
})

/** A field in the middle of the window that searches everything. A phone has only the one in its bar. */
export function toggleSpotlight(): void {
  if (!isGlassModalOpen(spotlightId) && !closeWithoutGivingBack(() => glassModalStack.makeWay())) return
  editor.setCommittedText('')
  if (!openDesktopPanel(spotlightId)) addressEditor.placeCaretAtEnd()
}

import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { dismissGlassModal, isGlassModalOpen, openOverlay } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { onReloaded } from '../installed/installed_extensions.ts'
import { AnchoredPopup } from './AnchoredPopup.tsx'
import { PopupPage } from './PopupPage.tsx'

interface ExtensionPopup {
  readonly extension: InstalledWebExtension
  readonly file: string
  /** It goes when another tab comes to the front. */
  readonly tabId: string
  /** It hangs on this one. Without it, it is a sheet. */
  readonly button?: Element | undefined
}

const popupId = 'browser-extension-popup'

/** One at a time. Resolves when it has gone. */
export async function openExtensionPopup({ extension, file, tabId, button }: ExtensionPopup): Promise<void> {
  if (isGlassModalOpen(popupId)) return
  const dismiss = () => void dismissGlassModal(popupId)
  const stops = [
    store.sub(activeTabIdProvider, () => store.get(activeTabIdProvider) !== tabId && dismiss()),
    onReloaded(extension.id, dismiss),
  ]
  try {
    if (button)
      await openOverlay({
        id: popupId,
        presentation: 'fullScreen',
        barrierColour: 'transparent',
        render: () => <AnchoredPopup {...{ extension, file, button }} />,
      })
    else
      await showGlassSheet(
        () => ({
          title: extension.name,
          scrollable: false,
          children: <PopupPage {...{ extension, file }} fillsWidth />,
        }),
        { id: popupId },
      )
  } finally {
    for (const stop of stops) stop()
  }
}

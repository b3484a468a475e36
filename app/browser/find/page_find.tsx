/** Find in page: the bar over the page, its keys and its entry in the menu. */
import { FileSearch } from 'lucide-react'
import { glassModalStack } from '../../design/overlays/overlay_stack.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { forgetPressedField } from '../../webview/pressed_fields.ts'
import { expectNoField } from '../../webview/typed_ahead.ts'
import { bottomBar } from '../chrome/bottom_bar_controller.ts'
import { pageMenu } from '../chrome/menus/page_menu.ts'
import { addressEditor } from '../omnibox/omnibox.ts'
import { onSystemBack, openPageCovers } from '../pages/fullscreen/system_back.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { sceneOverlays } from '../scene/scene_overlays.ts'
import { PageFindBar } from './PageFindBar.tsx'
import { browserPageFindProvider, browserPageFindService } from './page_find_service.ts'

/** For the tab in front. Once it is open, the field has the keyboard again. */
function openPageFind(start?: 'next' | 'previous'): void {
  addressEditor.giveWay()
  // Whoever was typing in a document's form would get the keyboard back there.
  forgetPressedField()
  if (!browserPageFindService.isActive) bottomBar.settle('minimized', 'instant')
  browserPageFindService
    .present(start)
    .catch((error) => logError('open_page_find_present_failed', error, 'BrowserWorkspacePage'))
}

function closePageFind(): void {
  void browserPageFindService.close()
  bottomBar.settle('expanded', 'popIn')
}

/** The bar lies below whatever is open, such as a chat, and would not get the keyboard. */
function findByKey(start?: 'next' | 'previous'): void {
  const isPageSeen = !glassModalStack.hasPage && store.get(presentationProvider).find !== undefined
  // The history and the settings have a field of their own.
  if (!isPageSeen && focusSearchField()) return
  if ((isPageSeen || !glassModalStack.top) && glassModalStack.makeWay()) openPageFind(start)
  else expectNoField()
}

function focusSearchField(): boolean {
  const fields = document.querySelectorAll<HTMLInputElement>('input[type="search"]')
  const field = [...fields].find(
    (each) => each.checkVisibility() && !each.closest('[inert], [data-page-find]'),
  )
  field?.focus()
  field?.select()
  return field !== undefined
}

const step = (forward: boolean) => () =>
  browserPageFindService.isActive && !glassModalStack.hasPage
    ? browserPageFindService.findNext(forward)
    : findByKey(forward ? 'next' : 'previous')

onWindowCommand('findInPage', () => findByKey())
onWindowCommand('findNext', step(true))
onWindowCommand('findPrevious', step(false))

openPageCovers.add('pageFind', (get) => get(browserPageFindProvider).isOpen)
onSystemBack('pageFind', () => {
  if (!browserPageFindService.isActive) return false
  closePageFind()
  return true
})

pageMenu.add('browser-page-find-action', (get) => {
  return get(presentationProvider).find
    ? {
        title: currentTranslations().browser.desktopChrome.controlCenter.find,
        icon: FileSearch,
        onSelected: () => openPageFind(),
      }
    : undefined
})

sceneOverlays.add('pageFind', () => <PageFindBar onClose={closePageFind} />)

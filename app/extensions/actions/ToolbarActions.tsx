import { useAtomValue } from 'jotai'
import { windowSizeProvider } from '../../browser/chrome/page_area.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { showGlassContextMenu } from '../../design/menus/show_glass_context_menu.ts'
import { HoverTip } from '../../design/pieces/HoverTip.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { store } from '../../platform/store.ts'
import { type ExtensionAction, extensionActionsProvider } from '../api/action/action_state.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { entriesForAction } from '../menus/extension_menus.tsx'
import { beginProcessOf } from '../popup/begin_process.ts'
import { runAction } from './run_action.ts'
import styles from './ToolbarActions.module.css'

function showMenu({ extension }: ExtensionAction): void {
  const tabId = store.get(activeTabIdProvider)
  const button = document.querySelector(`[data-testid="browser-extension-action-${extension.id}"]`)
  if (tabId === undefined || !button) return
  const anchor = button.getBoundingClientRect()
  showGlassContextMenu({ anchor, pressX: anchor.right, entries: entriesForAction(extension, tabId) })
}

/** The others are in the page menu, like all of them. */
const mostButtons = (width: number) => (width >= 1100 ? 5 : width >= 840 ? 3 : 0)

/** The buttons of extensions in the desktop's toolbar. */
export function ToolbarActions() {
  const actions = useAtomValue(extensionActionsProvider)
  const { width } = useAtomValue(windowSizeProvider)
  return actions.slice(0, mostButtons(width)).map((action) => {
    const { extension, title, icon, badge, isEnabled, popup } = action
    const { id } = extension
    return (
      <HoverTip key={id} text={title}>
        <PressableBox
          className={styles.button}
          borderRadius={16}
          isDisabled={!isEnabled}
          aria-label={badge.text === '' ? title : `${title}, ${badge.text}`}
          data-testid={`browser-extension-action-${id}`}
          onPointerEnter={() => popup !== '' && beginProcessOf(id)}
          onLongPress={() => showMenu(action)}
          onTap={() => {
            const button = document.querySelector(`[data-testid="browser-extension-action-${id}"]`)
            void runAction(action, button ?? undefined)
          }}
        >
          <ExtensionIcon id={id} name={extension.name} icon={icon} badge={badge} />
        </PressableBox>
      </HoverTip>
    )
  })
}

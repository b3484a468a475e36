import { useAtomValue } from 'jotai'
import { windowSizeProvider } from '../../browser/chrome/page_area.ts'
import { HoverTip } from '../../design/pieces/HoverTip.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { extensionActionsProvider } from '../api/action/action_state.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { beginProcessOf } from '../popup/begin_process.ts'
import { runAction } from './run_action.ts'
import { showActionMenu } from './show_action_menu.ts'
import styles from './ToolbarActions.module.css'

/** The others are in the page menu, like all of them. */
const mostButtons = (width: number) => (width >= 1100 ? 5 : width >= 840 ? 3 : 0)

/** The buttons of extensions in the desktop's toolbar. */
export function ToolbarActions() {
  const actions = useAtomValue(extensionActionsProvider)
  const { width } = useAtomValue(windowSizeProvider)
  return actions.slice(0, mostButtons(width)).map((action) => {
    const { extension, title, icon, badge, isEnabled, popup } = action
    const { id } = extension
    const testId = `browser-extension-action-${id}`
    return (
      <HoverTip key={id} text={title}>
        <PressableBox
          className={styles.button}
          borderRadius={16}
          isDisabled={!isEnabled}
          aria-label={badge.text === '' ? title : `${title}, ${badge.text}`}
          data-testid={testId}
          onPointerEnter={() => popup !== '' && beginProcessOf(id)}
          onLongPress={() => showActionMenu(action, testId)}
          onTap={() => {
            const button = document.querySelector(`[data-testid="${testId}"]`)
            void runAction(action, button ?? undefined)
          }}
        >
          <ExtensionIcon id={id} name={extension.name} icon={icon} badge={badge} />
        </PressableBox>
      </HoverTip>
    )
  })
}

/** Asking a model, from wherever somebody is in the browser: the start page, the menu, a key. */
import { MessageCircle } from 'lucide-react'
import { desktopPanels, openDesktopPanel } from '../../browser/chrome/desktop_panels.ts'
import { mainMenu } from '../../browser/chrome/menus/main_menu.ts'
import { onWindowCommand } from '../../browser/pages/window_keys/window_keys.ts'
import { startPageHeaderButtons } from '../../browser/start_page/start_page_door.ts'
import { store } from '../../platform/store.ts'
import { deferredServices } from '../../shell/deferred_services.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { aiAgentAvailable } from '../switch/ai_switch.ts'
import './quick_question/follow_pulls.tsx'
import { prepareChatPage } from './quick_question/ChatPage.tsx'
import { QuickQaPopover } from './quick_question/QuickQaPopover.tsx'
import { QuickQuestionButton } from './quick_question/QuickQuestionButton.tsx'
import { toggleQuickQaSheet } from './quick_question/quick_qa_sheet.tsx'

const panelId = 'browser-desktop-quick-qa'

startPageHeaderButtons.add('quickQuestion', QuickQuestionButton)
desktopPanels.add(panelId, {
  render: () => <QuickQaPopover />,
  toggles: true,
  takesPlaceOf: 'browser-desktop-spotlight',
})

function toggleQuickQuestion(): void {
  if (store.get(aiAgentAvailable) && !openDesktopPanel(panelId)) toggleQuickQaSheet()
}

onWindowCommand('askQuickQuestion', toggleQuickQuestion)
mainMenu.add('quick-qa', (get) =>
  get(aiAgentAvailable) && get(desktopLayoutProvider)
    ? { title: 'Vexlan AI', icon: MessageCircle, onSelected: toggleQuickQuestion }
    : undefined,
)

deferredServices.add('chat_page', prepareChatPage)

/** Where somebody goes on learning, reached from the menus. */
import { Sparkles } from 'lucide-react'
import { aiAgentAvailable } from '../../ai/switch/ai_switch.ts'
import { mainMenu } from '../../browser/chrome/menus/main_menu.ts'
import type { MenuContribution } from '../../browser/chrome/menus/menu_door.ts'
import { pageMenu } from '../../browser/chrome/menus/page_menu.ts'
import { currentTranslations } from '../../l10n/l10n.ts'

const entry: MenuContribution = (get) =>
  get(aiAgentAvailable)
    ? {
        title: currentTranslations().browser.pageMenu.actions.learning,
        icon: Sparkles,
        onSelected: async () => (await import('./open_learning_home.tsx')).openLearningHome(),
      }
    : undefined

mainMenu.add('learning', entry)
pageMenu.add('learning', entry)

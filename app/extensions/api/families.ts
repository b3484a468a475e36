import { action } from './action/action.ts'
import { bookmarks } from './bookmarks/bookmarks.ts'
import { commands } from './commands/commands.ts'
import { downloads } from './downloads/downloads.ts'
import type { WindowFamily } from './family.ts'
import { hostQuestions } from './host_questions.ts'
import { runtime } from './runtime.ts'
import { sidePanel } from './side_panel/side_panel.ts'
import { tabs } from './tabs/tabs.ts'
import { windows } from './windows/windows.ts'

/**
 * The families of `chrome` that have to do with what the person sees. An operation has to stand in
 * `protocol/extension_api.ts` as well; what touches pages is answered by `engine/extension_runtime/families.ts`.
 */
export const windowFamilies: Readonly<Record<string, WindowFamily>> = {
  bookmarks,
  downloads,
  action,
  commands,
  host: hostQuestions,
  runtime,
  sidePanel,
  tabs,
  windows,
}

import { sharedAgents, sharedModels, sharedProviders } from '../ai/providers/shared_providers.ts'
import { sharedChatRemovals, sharedChats, sharedTurns } from '../ai/threads/shared_chats.ts'
import { sharedImages } from '../ai/threads/shared_images.ts'
import { sharedBookmarks } from '../bookmarks/shared_bookmarks.ts'
import { sharedCatalog, sharedDeviceExtensions } from '../extensions/library/shared_extensions.ts'
import { sharedGuides } from '../feature_guides/shared_guides.ts'
import { sharedRemovals, sharedVisits } from '../history/shared_history.ts'
import { sharedSettingFiles } from '../preferences/setting_files.ts'
import { sharedReaderArticles, sharedSettings, sharedSiteSettings } from '../preferences/shared_settings.ts'
import { sharedScripts } from '../userscripts/shared_scripts.ts'
import { sharedDeviceTabs, sharedTabIcons } from '../workspace/shared_tabs.ts'
import type { SharedData } from './shared_data.ts'

/** All that travels. Each feature declares its own part in its folder. */
export const sharedFeatures: readonly SharedData[] = [
  sharedSettingFiles,
  sharedBookmarks,
  sharedRemovals,
  sharedVisits,
  sharedSettings,
  sharedSiteSettings,
  sharedReaderArticles,
  sharedProviders,
  sharedModels,
  sharedAgents,
  sharedGuides,
  sharedScripts,
  sharedCatalog,
  sharedDeviceExtensions,
  sharedTabIcons,
  sharedDeviceTabs,
  sharedChats,
  sharedTurns,
  sharedChatRemovals,
  sharedImages,
]

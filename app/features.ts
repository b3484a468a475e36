/**
 * The features that add something to the window's places: menus, settings, pages of our own. Each line is the door of
 * one; without it the feature is gone.
 */
import './shell/lost_data.ts'
import './shell/report_use.ts'
import './onboarding/onboarding.tsx'
import './browser/chrome/menus/chrome_entries.tsx'
import './browser/site_information/site_information.tsx'
import './settings/settings.ts'
import './product/product.ts'
import './browser/start_page/start_page.tsx'
import './browser/bookmarks/favorites/favorites.tsx'
import './browser/saved_page/saved_page.tsx'
import './browser/downloads/downloads.ts'
import './browser/find/page_find.tsx'
import './browser/reader/pdf/pdf_viewer.ts'
import './browser/reader/reader/reader.tsx'
import './userscripts/userscripts.tsx'
import './ai/switch/DisableAiRow.tsx'
import './ai/providers/providers.tsx'
import './ai/tools/page_tools.ts'
import './ai/chat/chat.tsx'
import './ai/agent/agent.ts'

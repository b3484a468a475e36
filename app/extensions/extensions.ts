/** Web extensions: installed from stores and files, and run in the person's pages. */
import { deferredServices } from '../shell/deferred_services.ts'
import './api/answer_extensions.ts'
import { followTabs } from './api/tabs/tab_events.ts'
import { followWindows } from './api/windows/window_events.ts'
import { refreshExtensions } from './installed/installed_extensions.ts'

deferredServices.add('extensions_and_sync_start', async () => {
  await refreshExtensions()
  followTabs()
  followWindows()
})

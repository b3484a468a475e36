import type { RecordOf } from '../../protocol/wire/wire.ts'
import {
  commitResultGetters,
  type Getters,
  navigationEntryGetters,
  tabGetters,
  thumbnailMetaGetters,
  webViewStateMetaGetters,
  windowGetters,
  windowSettingsGetters,
  workspaceGraphGetters,
} from '../../protocol/workspace/getters.ts'
import { entryRecord, readTab, readWindow, readWorkspace } from './records.ts'
import { type EntryRow, entriesOf, handleOf, MissingRowError, rowOf } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'
import type { WorkspaceAnswer } from './workspace.ts'

/** Every field of every object by itself. */
export function answerGetters(answer: WorkspaceAnswer, stores: WorkspaceStores): void {
  function answerFields<G extends Getters>(
    getters: G,
    read: (id: number) => RecordOf<{ readonly [K in keyof G]: G[K]['gives'] }>,
  ): void {
    for (const [field, getter] of Object.entries(getters)) {
      answer(getter, ({ object }) => (read(rowOf(object)) as Record<string, unknown>)[field])
    }
  }

  answerFields(workspaceGraphGetters, () => {
    const { windows, tabs, currentWindowId } = readWorkspace(stores, 0)
    return {
      currentWindowId,
      activeTabId: windows.find(({ id }) => id === currentWindowId)?.activeTabId,
      tabs: tabs.map(({ id }) => handleOf('BrowserTab', id)),
      windows: windows.map(({ id }) => handleOf('BrowserWindow', id)),
    }
  })
  answerFields(windowGetters, (id) => ({
    ...readWindow(stores, id),
    settings: handleOf('BrowserWindowSettings', id),
  }))
  answerFields(windowSettingsGetters, (id) => readWindow(stores, id).settings)

  answerFields(tabGetters, (id) => {
    const { persistentThumbnailMeta, persistentWebViewStateMeta, ...tab } = readTab(stores, id)
    return {
      ...tab,
      navigationEntries: entriesOf(stores, id).map((entry) =>
        handleOf('BrowserTabNavigationEntry', entry.id),
      ),
      persistentThumbnailMeta: persistentThumbnailMeta && handleOf('PersistentThumbnailMeta', id),
      persistentWebViewStateMeta: persistentWebViewStateMeta && handleOf('PersistentWebViewStateMeta', id),
    }
  })
  answerFields(navigationEntryGetters, (id) => {
    const row = stores.of(id).get<EntryRow>('SELECT * FROM navigation_entry WHERE id = ?', id)
    return entryRecord(row ?? missing('BrowserTabNavigationEntry', id))
  })
  answerFields(
    thumbnailMetaGetters,
    (id) => readTab(stores, id).persistentThumbnailMeta ?? missing('PersistentThumbnailMeta', id),
  )
  answerFields(
    webViewStateMetaGetters,
    (id) => readTab(stores, id).persistentWebViewStateMeta ?? missing('PersistentWebViewStateMeta', id),
  )
  answerFields(commitResultGetters, (navigationIndex) => ({ navigationIndex }))
}

function missing(entity: string, id: number): never {
  throw new MissingRowError(entity, id)
}

import {
  bool,
  type Handle,
  handle,
  int64,
  list,
  newHandle,
  type Operation,
  operation,
  optional,
  type Type,
  text,
  type ValueOf,
} from '../wire/wire.ts'

type FieldIds = Readonly<Record<string, readonly [id: number, type: Type<unknown>]>>
export type Getters<N extends string = string, F extends FieldIds = FieldIds> = {
  readonly [K in keyof F]: Operation<{ object: Type<Handle<N>> }, ValueOf<F[K][1]>>
}

/** One function for each field of an object. */
function getters<const N extends string, const F extends FieldIds>(type: N, fields: F): Getters<N, F> {
  const object = handle(type)
  const operations = Object.entries(fields).map(([field, [id, gives]]) => [
    field,
    operation(id, `${type}.${field}`, { takes: { object }, gives }),
  ])
  return Object.fromEntries(operations) as Getters<N, F>
}

export const tabGetters = getters('BrowserTab', {
  id: [240, text],
  createdAtMs: [237, int64],
  lastActiveAtMs: [241, int64],
  currentHistoryIndex: [238, optional(int64)],
  navigationEntries: [246, list(newHandle('BrowserTabNavigationEntry'))],
  persistentThumbnailMeta: [249, optional(newHandle('PersistentThumbnailMeta'))],
  persistentWebViewStateMeta: [250, optional(newHandle('PersistentWebViewStateMeta'))],
})

export const navigationEntryGetters = getters('BrowserTabNavigationEntry', {
  index: [229, int64],
  title: [230, optional(text)],
  url: [231, text],
  visitedAtMs: [232, int64],
})

export const windowGetters = getters('BrowserWindow', {
  id: [282, text],
  name: [284, text],
  type: [291, text],
  sortIndex: [288, int64],
  settings: [287, newHandle('BrowserWindowSettings')],
  activeTabId: [276, optional(text)],
  tabIds: [289, list(text)],
})

export const windowSettingsGetters = getters('BrowserWindowSettings', {
  settingText: [273, text],
  incognito: [274, bool],
  settingFlag: [275, bool],
})

export const thumbnailMetaGetters = getters('PersistentThumbnailMeta', {
  persistAllowed: [360, bool],
  updatedAtMs: [361, int64],
})

export const webViewStateMetaGetters = getters('PersistentWebViewStateMeta', {
  captureOsVersion: [362, optional(text)],
  persistAllowed: [363, bool],
  platform: [364, text],
  schemaVersion: [365, int64],
  sourceUrl: [366, optional(text)],
  stateEncoding: [367, text],
  stateKind: [368, text],
  updatedAtMs: [369, int64],
})

export const commitResultGetters = getters('BrowserNavigationCommitResult', { navigationIndex: [134, int64] })

export const workspaceGraphGetters = getters('BrowserWorkspaceGraph', {
  activeTabId: [292, optional(text)],
  currentWindowId: [293, optional(text)],
  tabs: [294, list(newHandle('BrowserTab'))],
  windows: [295, list(newHandle('BrowserWindow'))],
})

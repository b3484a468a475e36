import {
  enumeration,
  int32,
  int64,
  list,
  optional,
  printedRecord,
  text,
  uint32,
  union,
  type ValueOf,
} from './wire/wire.ts'

/** What an assistant has done with its tools, as a conversation shows it. */

export const AgentToolKind = enumeration('AgentToolKind', [
  'runAgent',
  'waitAgent',
  'readSkill',
  'browserState',
  'browserTabs',
  'pageObserve',
  'pageEval',
  'pageAuditLayout',
  'pageDomQuery',
  'pageCssInspect',
  'pageRuntimeDiagnostics',
  'pageVisualSample',
  'adaptationPreview',
  'pageAct',
  'readSource',
  'grepSource',
  'writeSource',
  'scriptPatch',
  'scriptDiff',
  'scriptRevert',
  'bookmarksRead',
  'bookmarksApply',
  'historyList',
  'historySearch',
  'browserBookmarksList',
  'browserBookmarksAdd',
  'browserBookmarksCreateFolder',
  'browserBookmarksRename',
  'browserBookmarksMove',
  'browserBookmarksRemove',
  'webSearch',
  'webCrawl',
  'unknown',
])
export type AgentToolKind = ValueOf<typeof AgentToolKind>

export const AgentToolActivityKind = enumeration('AgentToolActivityKind', [
  'readTabs',
  'readBookmarks',
  'searchHistory',
  'searchWeb',
  'readPage',
  'createWindow',
  'renameWindow',
  'closeWindow',
  'openTab',
  'moveTab',
  'closeTab',
  'focusTab',
  'createFolder',
  'addBookmark',
  'renameBookmark',
  'moveBookmark',
  'removeBookmark',
  'renameFolder',
  'moveFolder',
  'removeFolder',
  'inspectPage',
  'pageActionsCompleted',
  'pageActionsNotDispatched',
  'pageActionsPartial',
  'pageActionsUnknown',
  'executePage',
  'readSource',
  'readSkill',
  'grepSource',
  'writeSource',
  'patchSource',
  'diffSource',
  'revertSource',
  'sourceUnchanged',
  'previewAdaptation',
  'discardAdaptation',
  'saveAdaptation',
  'adaptationNeedsReview',
  /** The person has released a tab while the assistant still needed it. */
  'releaseTab',
  /** A step was for the person; the target is what was to be pressed. */
  'leaveToPerson',
  /** The target is what stands on it. */
  'pressInPage',
])

/** One thing that a tool did. */
export const AgentToolActivity = printedRecord('AgentToolActivity', {
  kind: AgentToolActivityKind,
  /** Name or address of what it was done to. */
  target: optional(text),
  /** The old name or place; an empty one is the top, or a window without a name. */
  from: optional(text),
  to: optional(text),
  count: optional(uint32),
})
export type AgentToolActivity = ValueOf<typeof AgentToolActivity>

export const AgentBookmarkNode = printedRecord('AgentBookmarkNode', {
  id: text,
  kind: enumeration('AgentBookmarkNodeKind', ['bookmark', 'folder']),
  parentId: optional(text),
  title: text,
  url: optional(text),
  positionKey: text,
  createdAtMs: int64,
  updatedAtMs: int64,
})

const limit = optional(uint32)
const parentId = optional(text)

export const AgentToolRequest = union('AgentToolRequest', {
  historyList: { field0: printedRecord('AgentHistoryListRequest', { limit }) },
  historySearch: { field0: printedRecord('AgentHistorySearchRequest', { query: text, limit }) },
  browserBookmarksList: { field0: printedRecord('AgentBookmarkListRequest', { parentId }) },
  browserBookmarksAdd: {
    field0: printedRecord('AgentBookmarkAddRequest', { title: text, url: text, parentId }),
  },
  browserBookmarksCreateFolder: {
    field0: printedRecord('AgentBookmarkCreateFolderRequest', { title: text, parentId }),
  },
  browserBookmarksRename: { field0: printedRecord('AgentBookmarkRenameRequest', { id: text, title: text }) },
  browserBookmarksMove: {
    field0: printedRecord('AgentBookmarkMoveRequest', { id: text, parentId, positionKey: optional(text) }),
  },
  browserBookmarksRemove: { field0: printedRecord('AgentBookmarkRemoveRequest', { id: text }) },
  webSearch: {
    field0: printedRecord('AgentWebSearchRequest', {
      query: text,
      limit,
      includedSites: optional(list(text)),
      excludedSites: optional(list(text)),
    }),
  },
  webCrawl: { field0: printedRecord('AgentWebCrawlRequest', { url: text }) },
  /** Any other tool's. */
  raw: { argumentsJson: text },
})
export type AgentToolRequest = ValueOf<typeof AgentToolRequest>

const entries = {
  field0: printedRecord('AgentHistoryEntries', {
    entries: list(
      printedRecord('AgentHistoryEntry', { id: text, url: text, title: optional(text), visitedAtMs: int64 }),
    ),
  }),
}
const node = { field0: printedRecord('AgentBookmarkNodeResult', { node: AgentBookmarkNode }) }

export const AgentToolResponse = union('AgentToolResponse', {
  historyList: entries,
  historySearch: entries,
  browserBookmarksList: {
    field0: printedRecord('AgentBookmarkNodeList', { nodes: list(AgentBookmarkNode) }),
  },
  browserBookmarksAdd: node,
  browserBookmarksCreateFolder: node,
  browserBookmarksRename: node,
  browserBookmarksMove: {
    field0: printedRecord('AgentBookmarkMoveResult', {
      node: AgentBookmarkNode,
      destinationTitle: optional(text),
    }),
  },
  browserBookmarksRemove: {
    field0: printedRecord('AgentBookmarkRemoveResult', { id: text, node: AgentBookmarkNode }),
  },
  webSearch: {
    field0: printedRecord('AgentWebSearchResults', {
      results: list(
        printedRecord('AgentWebSearchResult', {
          title: optional(text),
          url: text,
          snippet: optional(text),
          siteName: optional(text),
          publishedAt: optional(text),
        }),
      ),
      total: int32,
    }),
  },
  webCrawl: {
    field0: printedRecord('AgentWebPage', {
      url: text,
      title: optional(text),
      description: optional(text),
      content: optional(text),
    }),
  },
  raw: { content: text },
})
export type AgentToolResponse = ValueOf<typeof AgentToolResponse>

export const AgentToolOperationState = union('AgentToolOperationState', {
  started: { request: AgentToolRequest },
  succeeded: { request: AgentToolRequest, response: AgentToolResponse },
  /** Without a request the model has asked for something that the tool can't read. */
  failed: { request: optional(AgentToolRequest), error: text },
})
export type AgentToolOperationState = ValueOf<typeof AgentToolOperationState>

export const AgentToolOperation = printedRecord('AgentToolOperation', {
  toolCallId: text,
  /** Shown when the kind is unknown. */
  toolName: text,
  kind: AgentToolKind,
  state: AgentToolOperationState,
  activities: optional(list(AgentToolActivity)),
})
export type AgentToolOperation = ValueOf<typeof AgentToolOperation>

/** What a tool has changed outside its conversation. */
export const AgentDataChangeEvent = union('AgentDataChangeEvent', {
  bookmark: {
    action: enumeration('AgentBookmarkDataChangeAction', [
      'batch',
      'add',
      'createFolder',
      'rename',
      'move',
      'remove',
    ]),
  },
  browserRuntime: {
    action: enumeration('AgentBrowserRuntimeDataChangeAction', [
      'batch',
      'open',
      'close',
      'rename',
      'move',
      'focus',
    ]),
  },
})
export type AgentDataChangeEvent = ValueOf<typeof AgentDataChangeEvent>

import { getBookmarkChildren } from './bookmarks.ts'
import { listNotebooks } from './learning/notebooks.ts'
import { getBrowserStartupPreferences, storedPreferences } from './preferences.ts'
import { initializeRuntime } from './runtime.ts'
import { getUserScriptExecutionBundle, openBrowserUserScripts } from './userscripts.ts'
import { type AnyOperation, type ArgumentsOf, encodeArguments, Handle } from './wire/wire.ts'
import { getOrCreatePrivateWindow, getWorkspaceGraph } from './workspace/record_operations.ts'

export interface FirstCall {
  readonly operationId: number
  readonly arguments: Uint8Array<ArrayBuffer>
}

/**
 * What the window asks before its first frame. The core answers while the engine is still starting, and the answers
 * travel in the first document. A call that isn't here, or is made in another way, is asked as always.
 */
export function firstCalls(start: { readonly dbPath: string; readonly userUuid: string }): FirstCall[] {
  const runtime = Handle.standing('NativeRuntime')
  const preferences = Handle.standing('BrowserPreferences')
  const userScripts = Handle.standing('BrowserUserScripts')
  const workspace = Handle.standing('BrowserWorkspace')
  const bookmarks = Handle.standing('BrowserBookmarks')
  return [
    call(initializeRuntime, { runtime, ...start }),
    call(getBrowserStartupPreferences, { preferences }),
    call(storedPreferences.themeMode.get, { preferences }),
    call(openBrowserUserScripts, {}),
    call(getUserScriptExecutionBundle, { userScripts }),
    // So that it is in the workspace already.
    call(getOrCreatePrivateWindow, { workspace }),
    call(getWorkspaceGraph, { workspace, since: 0, frontOnly: true }),
    call(getBookmarkChildren, { bookmarks, parentId: undefined }),
    call(listNotebooks, { session: Handle.standing('LearningSession') }),
  ]
}

function call<O extends AnyOperation>(operation: O, args: ArgumentsOf<O>): FirstCall {
  return { operationId: operation.id, arguments: encodeArguments(operation, args) }
}

/** One name for the same call on both sides. */
export function nameOfCall({ operationId, arguments: args }: FirstCall): string {
  return `${operationId} ${args.toBase64()}`
}

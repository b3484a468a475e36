import { z } from 'zod'
import { withoutTokens } from '../../protocol/address_tokens.ts'
import { AgentDataChangeEvent, type AgentToolActivity } from '../../protocol/agent_tools.ts'
import type { BookmarkNode } from '../../protocol/bookmarks.ts'
import { haveWords } from '../../protocol/find_by_words.ts'
import { hasSeenPages, noteOwnData } from '../ai/agent/sites_of_task.ts'
import { declareTool, foreignText, type ToolCall } from '../ai/runner/agent_tool.ts'
import {
  type AppliedChange,
  applyBookmarkChanges,
  type BookmarkChange,
  bookmarksUnder,
} from './apply_changes.ts'
import { parentIdOf, readTree } from './bookmark_tree.ts'

const mostLines = 300
/** More of them nobody puts right again by hand. */
const mostChanged = 3

declareTool({
  name: 'bookmarksRead',
  kind: 'bookmarksRead',
  description: 'The bookmarks of the person, as a tree with the id of each.',
  input: z.object({
    search: z.string().optional().describe('Only those with these words in the title or the address'),
    folder: z.string().optional().describe('The id of a folder'),
  }),
  isReading: true,
  async run({ search = '', folder }, call) {
    noteOwnData(call)
    const found = inOrder(readTree(call.core.db()), parentIdOf(folder) ?? undefined).filter(
      ({ node: { title, url = '' } }) => haveWords([title, url], search),
    )
    const lines = found.slice(0, mostLines).map(({ node: { id, kind, title, url }, depth }) => {
      return `${'  '.repeat(depth)}${kind === 'folder' ? 'Folder: ' : ''}${title} ${withoutTokens(url ?? '')} [${id}]`
    })
    const rest = found.length - lines.length
    if (rest > 0) lines.push(`(${rest} more: search, or read one folder)`)
    return {
      output: lines.length === 0 ? 'There are none.' : foreignText('the bookmarks', lines.join('\n')),
      activities: [{ kind: 'readBookmarks', count: found.length }],
    }
  },
})

function inOrder(tree: readonly BookmarkNode[], top: string | undefined) {
  const children = Map.groupBy(tree, ({ parentId }) => parentId)
  const below = (parent: string | undefined, depth: number): { node: BookmarkNode; depth: number }[] =>
    (children.get(parent) ?? []).flatMap((node) => [{ node, depth }, ...below(node.id, depth + 1)])
  return below(top, 0)
}

const changeInput = z.object({
  do: z.enum(['add', 'createFolder', 'rename', 'move', 'remove']),
  id: z.string().optional().describe('rename, move, remove: from bookmarksRead'),
  title: z.string().optional(),
  url: z.string().optional().describe('add: the address'),
  folder: z
    .string()
    .optional()
    .describe(
      'add, createFolder, move: the id of a folder, or the title of one made here. Without it the top',
    ),
})

declareTool({
  name: 'bookmarksApply',
  kind: 'bookmarksApply',
  description: 'Changes the bookmarks of the person: all of these changes, or none if one cannot be done.',
  input: z.object({ changes: z.array(changeInput).min(1).max(200) }),
  async run({ changes: wished }, call) {
    const changes = wished.map(changeOf)
    const db = call.core.db()
    const removed = changes.flatMap((change) => (change.do === 'remove' ? [change.id] : []))
    const going = bookmarksUnder(db, removed)
    if (going.length > 0 && !(await mayRemove(going, call)))
      throw new Error('the person does not want these to be deleted. Nothing has been changed.')
    for (const deed of ['rename', 'move'] as const) {
      const changed = changes.flatMap((change) => (change.do === deed ? [change.id] : []))
      const isMany = changed.length > 0 && changed.length + countEarlier(deed, call) > mostChanged
      if (isMany && hasSeenPages(call) && !(await mayChange(deed, changed, call)))
        throw new Error(`the person does not want these to be ${deed}d. Nothing has been changed.`)
    }
    // Something may have been put there since the question.
    if (going.length !== bookmarksUnder(db, removed).length)
      throw new Error('the bookmarks have changed meanwhile. Nothing has been done: read them again.')
    const applied = applyBookmarkChanges(db, changes)
    if (removed.length > 0) call.core.sites.forgetSoon()
    const [only] = applied
    const action = applied.length === 1 && only ? only.change.do : 'batch'
    return {
      output: `Done: ${applied.length}.\n${applied
        .map(({ after }) => after && `${after.title} [${after.id}]`)
        .filter(Boolean)
        .join('\n')}`,
      activities: applied.map(activityOf),
      changes: [AgentDataChangeEvent.of.bookmark({ action })],
    }
  },
})

function mayRemove(going: readonly BookmarkNode[], { core, shownAt, signal }: ToolCall): Promise<boolean> {
  const subjects = going.map(({ title, url }) => title || (url ?? ''))
  return core.agentQuestions.ask({ ...shownAt, kind: 'deleteBookmarks', subjects }, signal)
}

/** In this conversation so far: a few at a time they would soon be all. */
function countEarlier(deed: 'rename' | 'move', { core, threadNumber }: ToolCall): number {
  const sql = `SELECT count(*) AS count FROM agent_item, json_each(view, '$.operation.activities') AS activity
    WHERE thread_number = ? AND activity.value ->> 'kind' IN (?, ?)`
  const db = core.threadDb(threadNumber)
  return db.get<{ count: number }>(sql, threadNumber, `${deed}Bookmark`, `${deed}Folder`)?.count ?? 0
}

function mayChange(
  deed: 'rename' | 'move',
  ids: readonly string[],
  { core, shownAt, signal }: ToolCall,
): Promise<boolean> {
  const subjects = readTree(core.db()).flatMap(({ id, title }) => (ids.includes(id) ? title : []))
  return core.agentQuestions.ask({ ...shownAt, kind: `${deed}Bookmarks`, subjects }, signal)
}

function changeOf({ do: kind, id, title, url, folder }: z.infer<typeof changeInput>): BookmarkChange {
  const need = (value: string | undefined, name: string) => {
    if (value === undefined || value.trim() === '') throw new Error(`"${kind}" needs "${name}"`)
    return value.trim()
  }
  switch (kind) {
    case 'add':
      return { do: kind, url: need(url, 'url'), title: need(title ?? url, 'title'), folder }
    case 'createFolder':
      return { do: kind, title: need(title, 'title'), folder }
    case 'rename':
      return { do: kind, id: need(id, 'id'), title: need(title, 'title') }
    case 'move':
      return { do: kind, id: need(id, 'id'), folder }
    case 'remove':
      return { do: kind, id: need(id, 'id') }
  }
}

function activityOf({ change, before, after, from, to }: AppliedChange): AgentToolActivity {
  const isFolder = (before ?? after)?.kind === 'folder'
  const target = (after ?? before)?.title
  switch (change.do) {
    case 'add':
      return { kind: 'addBookmark', target, to }
    case 'createFolder':
      return { kind: 'createFolder', target, to }
    case 'rename':
      return { kind: isFolder ? 'renameFolder' : 'renameBookmark', from: before?.title, to: after?.title }
    case 'move':
      return { kind: isFolder ? 'moveFolder' : 'moveBookmark', target, from, to }
    case 'remove':
      return { kind: isFolder ? 'removeFolder' : 'removeBookmark', target }
  }
}

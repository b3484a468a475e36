import { z } from 'zod'
import { withoutTokens } from '../../protocol/address_tokens.ts'
import { agentPageTools } from '../../protocol/agent_pages.ts'
import { AgentDataChangeEvent, type AgentToolActivity } from '../../protocol/agent_tools.ts'
import { mayOpen } from '../ai/agent/may_open.ts'
import { noteOwnData, sitesOfTask } from '../ai/agent/sites_of_task.ts'
import { declareTool, foreignText, type ToolCall } from '../ai/runner/agent_tool.ts'
import { type AppliedTabChange, applyTabChanges, type TabChange, tabsThatGo } from './apply_changes.ts'
import { readWindows } from './records.ts'
import { nameOfPage, readShownPage } from './shown_page.ts'

declareTool({
  name: 'browserState',
  kind: 'browserState',
  description: 'The windows and tabs that are open, with the number of each, and which one is in front.',
  input: z.object({}),
  isReading: true,
  isOffered: ({ isPrivate }) => !isPrivate,
  async run(_, call) {
    noteOwnData(call)
    const { workspace, frontTab } = call.core
    const front = frontTab.read()?.tabId
    const windows = readWindows(workspace).filter(({ type }) => type !== 'private')
    const lines = windows.flatMap(({ id, name, type, tabIds }) => [
      `Window ${id}${name && ` "${name}"`}${type === 'agent' ? ' (where assistants work)' : ''}:`,
      ...tabIds.map((tabId) => {
        const { url, title } = readShownPage(workspace, tabId)
        return `  Tab ${tabId}${tabId === front ? ' (in front)' : ''}: ${title ?? ''} ${withoutTokens(url) || 'empty'}`
      }),
    ])
    const count = windows.reduce((sum, { tabIds }) => sum + tabIds.length, 0)
    return {
      output: foreignText('the tabs', lines.join('\n')),
      activities: [{ kind: 'readTabs', count }],
    }
  },
})

const changeInput = z.object({
  do: z.enum(['open', 'close', 'focus', 'move', 'createWindow', 'renameWindow', 'closeWindow']),
  tab: z.string().optional().describe('close, focus, move: the number of a tab'),
  window: z
    .string()
    .optional()
    .describe('open, move, renameWindow, closeWindow: the number of a window, or the name of one made here'),
  url: z.string().optional().describe('open: the address'),
  show: z.boolean().optional().describe('open: true to bring the tab to the front'),
  name: z.string().optional().describe('createWindow, renameWindow'),
})

/** In one answer, however many steps it takes for that. */
const mostOpened = 200
const openedIn = new WeakMap<AbortSignal, number>()

declareTool({
  name: 'browserTabs',
  kind: 'browserTabs',
  description: `Opens, closes, moves and shows the tabs and windows of the person: all of these changes, or none if one cannot be done. In one answer it opens ${mostOpened} tabs at most.`,
  input: z.object({ changes: z.array(changeInput).min(1).max(200) }),
  isOffered: ({ isPrivate }) => !isPrivate,
  async run({ changes: wished }, call) {
    const { core, signal, shownAt } = call
    const stores = core.workspace
    const changes = wished.map(changeOf)
    const opening = changes.filter((change) => change.do === 'open')
    const count = (openedIn.get(signal) ?? 0) + opening.length
    if (count > mostOpened)
      throw new Error(
        `that would be more than ${mostOpened} new tabs for one question. Nothing has been done.`,
      )
    for (const { url } of opening) await checkOpening(url, call)
    const tabsOfPerson = () =>
      tabsThatGo(stores, changes).filter((tabId) => !core.agentTabs.opened.has(tabId))
    const going = tabsOfPerson()
    if (going.length > 0) {
      const subjects = going.map((tabId) => nameOfPage(readShownPage(stores, tabId)))
      if (!(await core.agentQuestions.ask({ ...shownAt, kind: 'closeTabs', subjects }, signal)))
        throw new Error('the person does not want these to be closed. Nothing has been changed.')
    }
    // Who has gone on to something else would type into a tab that suddenly stands in front.
    const isShowing = changes.some(
      (change) => change.do === 'focus' || (change.do === 'open' && change.isShown),
    )
    const isInUse = isShowing && (await core.runner.window.ask<boolean>(agentPageTools.isInUse, {}, signal))
    const isStillThere = !isInUse && core.frontTab.read()?.tabId === call.askedAbout?.tabId
    if (going.join() !== tabsOfPerson().join())
      throw new Error('the tabs have changed meanwhile. Nothing has been done: look again.')
    const applied = applyTabChanges(stores, changes, { bringsToFront: isStillThere })
    openedIn.set(signal, count)
    for (const { change, tabId } of applied) {
      const isWanted = change.do === 'focus' || (change.do === 'open' && change.isShown)
      if (isWanted && !isStillThere && tabId !== undefined) core.agentTabs.present(tabId)
    }
    if (going.length > 0) core.sites.forgetSoon()
    const [only] = applied
    return {
      output: `Done: ${applied.length}.\n${applied.map(({ told }) => told).join('\n')}`,
      activities: applied.map(activityOf),
      changes: [
        AgentDataChangeEvent.of.browserRuntime({
          action: applied.length === 1 && only ? actions[only.change.do] : 'batch',
        }),
      ],
    }
  },
})

const actions = {
  open: 'open',
  close: 'close',
  focus: 'focus',
  move: 'move',
  createWindow: 'open',
  renameWindow: 'rename',
  closeWindow: 'close',
} as const

async function checkOpening(url: string, call: ToolCall): Promise<void> {
  const rule = mayOpen(url, call, sitesOfTask(call))
  if (rule === 'yes') return
  const question = { ...call.shownAt, kind: 'openAddress', subjects: [url] } as const
  if (rule === 'no' || !(await call.core.agentQuestions.ask(question, call.signal)))
    throw new Error(`${url} may not be opened: neither the person nor a search has given this address`)
}

function changeOf({
  do: kind,
  tab,
  window,
  url,
  name,
  show = false,
}: z.infer<typeof changeInput>): TabChange {
  const need = (value: string | undefined, field: string) => value ?? missing(kind, field)
  switch (kind) {
    case 'open':
      return { do: kind, url: need(url, 'url'), window, isShown: show }
    case 'close':
    case 'focus':
      return { do: kind, tab: need(tab, 'tab') }
    case 'move':
      return { do: kind, tab: need(tab, 'tab'), window: need(window, 'window') }
    case 'createWindow':
      return { do: kind, name: name ?? '' }
    case 'renameWindow':
      return { do: kind, window: need(window, 'window'), name: need(name, 'name') }
    case 'closeWindow':
      return { do: kind, window: need(window, 'window') }
  }
}

function missing(kind: string, field: string): never {
  throw new Error(`"${kind}" needs "${field}"`)
}

function activityOf({ change, name: target, from, to }: AppliedTabChange): AgentToolActivity {
  switch (change.do) {
    case 'open':
      return { kind: 'openTab', target }
    case 'close':
      return { kind: 'closeTab', target }
    case 'focus':
      return { kind: 'focusTab', target }
    case 'move':
      return { kind: 'moveTab', target, from, to }
    case 'createWindow':
      return { kind: 'createWindow', target }
    case 'renameWindow':
      return { kind: 'renameWindow', from, to }
    case 'closeWindow':
      return { kind: 'closeWindow', target }
  }
}

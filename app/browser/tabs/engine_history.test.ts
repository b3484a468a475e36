import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { WebHistory } from '../../../protocol/web_view/web_view.ts'
import { type EngineReport, followEngine } from './engine_history.ts'
import { append, historyOf } from './navigation_history.ts'

/** A list as the engine tells it: `1:/a 2:/b` and the place shown; `2:/b<r` was asked for as `/r`. */
function list(text: string, currentIndex: number): WebHistory {
  const items = text.split(' ').map((item, index) => {
    const [, id, path, original] = /^(\d+):([^<]+)<?(.*)$/.exec(item) as string[]
    return {
      entryId: Number(id),
      index,
      offset: index - currentIndex,
      url: addressOf(path as string),
      originalUrl: addressOf(original || (path as string)),
      title: '',
    }
  })
  return { currentIndex, list: items }
}
const addressOf = (path: string) => (path.startsWith('/') ? `https://site.test${path}` : path)

type Report = readonly [list: string, currentIndex: number, details?: Partial<EngineReport>]
/** What the engine tells, or a page of our own that is opened. */
type Step = Report | `vexlan://${string}`

/** The tab's history after each report, the current entry in brackets. */
function followed(start: string[], steps: readonly Step[], current = start.length - 1): string[] {
  let history = historyOf({
    id: '1',
    createdAtMs: 0,
    lastActiveAtMs: 0,
    currentHistoryIndex: start.length ? current : undefined,
    navigationEntries: start.map((path, index) => ({ index, url: addressOf(path), visitedAtMs: 0 })),
  })
  let before: WebHistory | undefined
  return steps.map((step) => {
    if (typeof step === 'string') {
      history = append(history, { url: step })
    } else {
      const [text, index, details] = step
      const now = list(text, index)
      history = followEngine(history, { before, now, navigation: 1, ...details }).history
      before = now
    }
    return history.entries
      .map(({ url }) => url.replace('https://site.test', ''))
      .map((path, place) => (place === history.currentIndex ? `[${path}]` : path))
      .join(' ')
  })
}

const reopened = (index: number, path: string, hasCommitted = false) => ({
  reopened: { index, url: addressOf(path), hasCommitted },
})

test('links, steps of scripts and frames, and the way back leave the history that the engine has', () => {
  // Told by the engine itself on such a walk.
  const steps: Step[] = [
    ['1:/a', 0],
    ['1:/a 2:/b', 1],
    ['1:/a 2:/b', 0],
    ['3:/a 2:/b', 0],
    ['3:/a 4:/a#x</a', 1],
    ['3:/a 4:/a#x</a 5:/pushed</a', 2],
    ['3:/a 4:/a#x</a 5:/replaced</a', 2],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a', 3],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a 7:/a', 4],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a 8:/b</redirect', 4],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a 8:/b</redirect 9:/client', 5],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a 8:/b</redirect 10:/a', 5],
    ['3:/a 4:/a#x</a 5:/replaced</a 6:/a 8:/b</redirect 10:/a', 1],
  ]
  assert.deepEqual(followed([], steps), [
    '[/a]',
    '/a [/b]',
    '[/a] /b',
    '[/a] /b',
    '/a [/a#x]',
    '/a /a#x [/pushed]',
    '/a /a#x [/replaced]',
    '/a /a#x /replaced [/a]',
    '/a /a#x /replaced /a [/a]',
    '/a /a#x /replaced /a [/b]',
    '/a /a#x /replaced /a /b [/client]',
    '/a /a#x /replaced /a /b [/a]',
    '/a [/a#x] /replaced /a /b /a',
  ])
})

test('steps that were told together are all there', () => {
  assert.deepEqual(
    followed(
      ['/a'],
      [
        ['1:/a', 0, reopened(0, '/a')],
        ['1:/a 2:/b 3:/c 4:/d', 2],
        ['1:/a 2:/b 3:/c 5:/e 6:/f', 2],
      ],
    ),
    ['[/a]', '/a /b [/c] /d', '/a /b [/c] /e /f'],
  )
})

test('a page that was opened again stands where the tab stood, and older entries come back in their places', () => {
  const steps: Step[] = [
    ['1:/moved</b', 0, reopened(1, '/b')],
    // Back to an entry that the engine does not have: it is a new one for the engine.
    ['1:/moved</b 2:/a', 1, reopened(0, '/a')],
    ['1:/moved</b 2:/a', 0],
    ['1:/moved</b 2:/a', 1],
    ['1:/moved</b 2:/a 3:/d', 2],
    // What the tab has dropped comes back only when somebody goes there.
    ['1:/moved</b 2:/a 3:/d', 1],
    ['1:/moved</b 2:/a 3:/d', 0],
  ]
  assert.deepEqual(followed(['/a', '/b', '/c'], steps, 1), [
    '/a [/moved] /c',
    '[/a] /moved /c',
    '/a [/moved] /c',
    '[/a] /moved /c',
    '/a [/d]',
    '[/a] /d',
    '/a [/moved]',
  ])
})

test('a step of the page before an entry was loaded again takes no place of another', () => {
  const steps: Step[] = [
    ['1:/b', 0, reopened(1, '/b')],
    ['1:/b 2:/pushed</b', 1, reopened(0, '/a')],
    ['1:/b 2:/pushed</b 3:/elsewhere</other', 2, reopened(0, '/a', true)],
  ]
  assert.deepEqual(followed(['/a', '/b'], steps), ['/a [/b]', '/a /b [/pushed]', '[/elsewhere] /b /pushed'])
})

test('our own pages lie between those of the engine, and what they cover moves on by itself', () => {
  const steps: Step[] = [
    ['1:/a 2:/b', 1],
    'vexlan://history',
    ['1:/a 3:/late', 1, { isCovered: true }],
    ['1:/a 3:/late 4:/c', 2],
  ]
  assert.deepEqual(followed([], steps), [
    '/a [/b]',
    '/a /b [vexlan://history]',
    '/a /late [vexlan://history]',
    '/a /late vexlan://history [/c]',
  ])
})

test('an entry that the engine numbers anew keeps its place, and what lies ahead of it', () => {
  const steps: Step[] = [
    ['1:/a 2:/b', 1],
    'vexlan://history',
    ['1:/a 2:/b', 0],
    ['1:/a 3:/b', 1, { aim: 1 }],
    ['1:/a 3:/b', 0],
    ['1:/a 4:/c', 1, { aim: 1 }],
  ]
  assert.deepEqual(followed([], steps).slice(2), [
    '[/a] /b vexlan://history',
    '/a [/b] vexlan://history',
    '[/a] /b vexlan://history',
    '/a [/c]',
  ])
})

test('pages that a script has made up are no entries', () => {
  const steps: Step[] = [
    ['1:about:blank', 0],
    ['2:/a', 0],
    ['2:/a 3:blob:https://site.test/1', 1],
    ['2:/a 4:/b', 1],
  ]
  assert.deepEqual(followed([], steps), ['', '[/a]', '[/a]', '/a [/b]'])
})

test('a report that tells of no step takes nobody away from a page of our own', () => {
  const steps: Step[] = [['1:/a 2:/b', 1], 'vexlan://home', ['1:/a 2:/b', 1], ['1:/a 2:/b 3:/c', 2]]
  assert.deepEqual(followed([], steps).slice(2), ['/a /b [vexlan://home]', '/a /b vexlan://home [/c]'])
})

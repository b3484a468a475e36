import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as turn } from 'node:timers/promises'
import { TestClock } from '../../../../tests/test_clock.ts'
import '../../../../tests/test_window.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import type { BrowserTabState } from '../../tabs/tab_state.ts'
import type { KeptPageState } from './kept_page_state.ts'
import type { PageSituation } from './page_execution.ts'

const { PageExecution } = await import('./page_execution.ts')

/** A page without an engine: it does what it is told, when the test lets it. */
class TestPage {
  /** Those that are drawn whole though nobody sees them. */
  static readonly drawnUnseen = new Set<TestPage>()
  static mostDrawnUnseen = 0
  isRunning = true
  canComeBack = true
  isHeard = true
  isHalted = false
  isAtWork = false
  activity = { playing: false, capturing: false }
  readonly clock = new TestClock()
  readonly #state: {
    executionPhase: BrowserTabState['executionPhase']
    picture: BrowserTabState['picture']
    history: BrowserTabState['history']
  } = {
    executionPhase: 'hidden',
    picture: {} as BrowserTabState['picture'],
    history: { entries: [], currentIndex: 0 },
  }
  readonly #execution
  #situation: PageSituation = {
    isShown: true,
    isHeld: false,
    isLoading: false,
    maySleep: true,
    mayPlayAudio: false,
    isMuted: false,
  }

  constructor() {
    const state = this.#state
    const closing = new AbortController()
    const tab = {
      id: '1',
      isPrivate: false,
      isPageShown: false,
      pageLifetime: closing.signal,
      state,
      update: (changes: Partial<typeof state>) => Object.assign(state, changes),
      drawUnseen: (size: unknown) => {
        const { drawnUnseen, mostDrawnUnseen } = TestPage
        if (size) drawnUnseen.add(this)
        else drawnUnseen.delete(this)
        TestPage.mostDrawnUnseen = Math.max(mostDrawnUnseen, drawnUnseen.size)
      },
      putToSleep: () => {
        closing.abort()
        state.executionPhase = 'sleeping'
      },
    } as unknown as BrowserTabRuntime
    const view = {
      getUrl: () => 'https://example.org/',
      handPictureToCore: async () => {
        await turn()
        return false
      },
      activity: {
        setAudioPlaybackAllowed: (isAllowed: boolean) => {
          this.isHeard = isAllowed
        },
        haltSound: async (isHalted: boolean) => {
          this.isHalted = isHalted
        },
        watchWork: async () => {},
        isAtWork: async () => this.isAtWork,
        readExecutionActivity: async () => this.activity,
        setExecutionActive: async (active: boolean) => {
          this.isRunning = active
          await turn()
        },
      },
    } as unknown as VexlanWebViewController
    const kept = { store: async () => this.canComeBack } as KeptPageState
    this.#execution = new PageExecution(tab, view, kept, this.clock)
    this.#execution.follow(this.#situation)
  }

  forgetPicture(): void {
    this.#state.picture = undefined
  }

  callItself(title: string): void {
    this.#state.history = {
      entries: [{ index: 0, url: 'https://example.org/', title, visitedAtMs: 0 }],
      currentIndex: 0,
    }
  }

  change(changes: Partial<PageSituation>): void {
    this.#situation = { ...this.#situation, ...changes }
    this.#execution.follow(this.#situation)
  }

  makeRoom(): Promise<boolean> {
    return this.#execution.review('moderate')
  }

  async after(seconds: number): Promise<string> {
    this.clock.advance(seconds * 1000)
    for (let turns = 0; turns < 5; turns++) await turn()
    return this.#state.executionPhase
  }
}

test('a page behind others is frozen after half a minute and sleeps after a quarter of an hour', async () => {
  const page = new TestPage()
  page.change({ isShown: false })
  assert.deepEqual(
    [await page.after(29), await page.after(1), await page.after(869), await page.after(1)],
    ['hidden', 'frozen', 'frozen', 'sleeping'],
  )
})

test('a frozen page runs for a moment each minute, so that it stays signed in, and on as soon as it is wanted', async () => {
  const page = new TestPage()
  page.change({ isShown: false })
  const runs: boolean[] = []
  for (const seconds of [30, 59, 1, 4, 1, 59, 1]) {
    assert.match(await page.after(seconds), /frozen/)
    runs.push(page.isRunning)
  }
  assert.deepEqual(runs, [false, false, true, true, false, false, true])
  page.change({ isShown: true })
  assert.equal(await page.after(60), 'active')
  assert.equal(page.isRunning, true)
})

test('a page whose title tells how long somebody still has to wait goes on', async () => {
  const page = new TestPage()
  page.change({ isShown: false })
  for (let before = 60; before > 0; before--) {
    page.callItself(`${before} before you`)
    assert.equal(await page.after(30), 'hidden')
  }
  assert.deepEqual([await page.after(30), await page.after(0)], ['sleeping', 'sleeping'])
})

test('pages that nobody has seen are drawn for their pictures one after another', async () => {
  const pages = Array.from({ length: 3 }, () => new TestPage())
  for (const page of pages) {
    page.forgetPicture()
    page.change({ isShown: false })
  }
  for (const { clock } of pages) clock.advance(5000)
  for (let turns = 0; turns < 20; turns++) await turn()
  assert.deepEqual([TestPage.mostDrawnUnseen, TestPage.drawnUnseen.size], [1, 0])
})

test('a page that still loads is left alone until it is there', async () => {
  const page = new TestPage()
  page.change({ isLoading: true, isShown: false })
  assert.equal(await page.after(3600), 'hidden')
  page.change({ isLoading: false })
  assert.equal(await page.after(0), 'sleeping')
})

test('a page that works for nobody goes on no longer than it stays, and not at all while memory is short', async () => {
  const [left, short] = [new TestPage(), new TestPage()]
  for (const page of [left, short]) {
    page.isAtWork = true
    page.change({ isShown: false })
  }
  assert.deepEqual([await left.after(870), await left.after(30)], ['hidden', 'sleeping'])
  assert.equal(await short.after(60), 'hidden')
  assert.equal(await short.makeRoom(), true)
})

test('what could not be brought back, and the tab in front of its window, are frozen but never sleep', async () => {
  const [lost, active] = [new TestPage(), new TestPage()]
  lost.canComeBack = false
  lost.change({ isShown: false })
  active.change({ isShown: false, maySleep: false })
  assert.deepEqual([await lost.after(3600), await active.after(3600)], ['frozen', 'frozen'])
  active.change({ maySleep: true })
  assert.equal(await active.after(0), 'sleeping')
})

test('a page that was too busy to say where it stands when it was frozen sleeps all the same', async () => {
  const page = new TestPage()
  page.canComeBack = false
  page.change({ isShown: false })
  assert.equal(await page.after(30), 'frozen')
  page.canComeBack = true
  assert.equal(await page.after(870), 'sleeping')
})

test('a page that is wanted again while it is being frozen runs', async () => {
  const page = new TestPage()
  page.change({ isShown: false })
  page.clock.advance(30_000)
  while (page.isRunning) await Promise.resolve()
  page.change({ isShown: true })
  assert.equal(await page.after(1), 'active')
  assert.equal(page.isRunning, true)
})

test('behind others a lecture stands still at once, and a call goes on', async () => {
  const heard = async (capturing: boolean) => {
    const page = new TestPage()
    page.activity = { playing: true, capturing }
    page.change({ mayPlayAudio: true })
    page.change({ isShown: false, mayPlayAudio: false })
    await page.after(0)
    return { isHeard: page.isHeard, isHalted: page.isHalted }
  }
  assert.deepEqual(
    [await heard(false), await heard(true)],
    [
      { isHeard: false, isHalted: true },
      { isHeard: true, isHalted: false },
    ],
  )
})

import type { Page } from 'puppeteer-core'
import type { BrowserTabExecutionPhase } from '../app/browser/tabs/tab_state.ts'
import { memoryPressure } from '../protocol/host_channels.ts'
import { eventually } from './eventually.ts'
import type { TestLifecycle } from './page_lifecycle_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testTabs: TestTabs
declare const testLifecycle: TestLifecycle

/** A browser whose time a test lets pass. */
export class TimedWindow extends TabsWindow {
  /** Opens a tab in front and gives its id when its page is there. */
  async openTab(url: string, windowId?: string): Promise<string> {
    const tabId = await this.run(
      async (address, wanted) => {
        const opened = await testTabs.openTab({
          windowId: wanted ?? testTabs.tabInFront().state.windowId,
          url: address,
          focus: true,
        })
        if (opened.outcome !== 'success') throw new Error('the tab did not open')
        return opened.value
      },
      url,
      windowId,
    )
    await this.untilLoaded(tabId)
    return tabId
  }

  async showTab(tabId: string): Promise<void> {
    await this.run((id) => testTabs.activateTab(id), tabId)
    await this.untilLoaded(tabId)
  }

  windowId(type: 'normal' | 'private'): Promise<string | undefined> {
    return this.run(
      (wanted) =>
        testTabs.store.get(testTabs.workspaceGraphProvider).windows.find((window) => window.type === wanted)
          ?.id,
      type,
    )
  }

  /** Each ordinary window with its tabs in their order, and where each of them stands among the places it has been. */
  ordinaryTabs(): Promise<unknown> {
    return this.run(() => {
      const { windows, currentWindowId } = testTabs.store.get(testTabs.workspaceGraphProvider)
      return windows
        .filter(({ type }) => type === 'normal')
        .map(({ id, name, tabIds, activeTabId }) => ({
          name,
          isInFront: id === currentWindowId,
          activeTabId,
          tabs: tabIds.map((tabId) => {
            const history = testTabs.findTab(tabId)?.state.history
            return [tabId, history?.currentIndex, ...(history?.entries.map(({ url }) => url) ?? [])]
          }),
        }))
    })
  }

  async untilLoaded(tabId: string): Promise<void> {
    await this.run(async (id) => {
      await testTabs.until(() => {
        const tab = testTabs.findTab(id)
        return tab?.page && !tab.state.isLoading && tab.page.getUrl() === testTabs.effectiveUrl(tab.state)
      })
    }, tabId)
  }

  /** Resolves when each of the tabs runs as expected. */
  async untilPhases(expected: Readonly<Record<string, BrowserTabExecutionPhase>>): Promise<void> {
    const phases = () =>
      this.run((ids) => ids.map((id) => testTabs.findTab(id)?.state.executionPhase), Object.keys(expected))
    await eventually(phases, Object.values(expected))
  }

  async pass(seconds: number): Promise<void> {
    await this.run((ms) => testLifecycle.clock.advance(ms), seconds * 1000)
  }

  /** Resolves when the page in front hears keys. */
  async focusPage(): Promise<void> {
    await this.run(() => {
      const { page } = testTabs.tabInFront()
      page?.focus()
      return testTabs.until(() => page?.hasKeyboard === true)
    })
  }

  /** Enters text into the page in front as a person does. */
  async type(url: string, text: string): Promise<void> {
    await this.focusPage()
    await (await this.page(url)).type('input', text)
  }

  /** Presses something in the page in front, whose scripts may then hold what no new copy of it would know. */
  async work(url: string, selector = '#end'): Promise<void> {
    await (await this.page(url)).click(selector)
    await this.run(() =>
      testTabs.until(() => {
        const { page } = testTabs.tabInFront()
        return page && testLifecycle.isWorkedIn(page)
      }),
    )
  }

  /** Resolves when the core has the text for the tab's page, where somebody may do something until then. */
  async untilStored(tabId: string, text: string, doAgain?: () => Promise<unknown>): Promise<void> {
    await eventually(async () => {
      await doAgain?.()
      await this.pass(1)
      return this.run(
        (id, part) => testLifecycle.storedState(id).then((state) => state.includes(part)),
        tabId,
        text,
      )
    }, true)
  }

  /** The processes that show pages, or are ready to. */
  async renderers(): Promise<number[]> {
    const engine = await this.browser.chromium.target().createCDPSession()
    const { processInfo } = await engine.send('SystemInfo.getProcessInfo')
    return processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id)
  }

  /** Ends all of them but those given, as the system does when it needs their memory. */
  async killRenderersExcept(kept: readonly number[]): Promise<void> {
    for (const id of await this.renderers()) if (!kept.includes(id)) process.kill(id, 'SIGKILL')
  }

  sayMemoryIsShort(): void {
    this.browser.channels.call(memoryPressure.onMemoryPressure, 'moderate')
  }

  /** As if the machine had lost its power. */
  async killAll(): Promise<void> {
    process.kill(-this.browser.processId, 'SIGKILL')
    await this.browser.core.kill()
    await this.browser.close()
  }
}

/** A page that can be scrolled and written in. */
export const form =
  '<body style="height:5000px"><input name="q"><p id="end" style="margin-top:4000px">end</p>'
export const whatIsThere = (page: Page) =>
  page.evaluate(() => [scrollY, document.querySelector('input')?.value ?? ''] as const)

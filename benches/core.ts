import type { Browser } from '../host/browser.ts'
import { type Bench, inBrowser, memoryKept, repeat } from './bench.ts'

export const coreBenches: Bench[] = [
  { name: 'small core call, 95th percentile', unit: 'ms', aim: 'under 2', run: () => inBrowser(callTimes) },
  {
    name: 'core answer of 8 MB',
    unit: 'ms',
    aim: 'under 300',
    run: () => inBrowser(largeAnswerTimes),
  },
  {
    name: 'left behind by 10,000 core calls',
    unit: 'calls',
    aim: '0',
    run: () => inBrowser(callsLeftBehind),
  },
  {
    name: 'memory kept by 10,000 core calls',
    unit: 'KB',
    aim: 'about 0',
    run: () => inBrowser((browser) => memoryKept(browser, 'testCore.callTimes(10000)')),
  },
]

/** Runs a function of `tests/core_window.ts` in the window. */
function inWindow<T>({ window }: Browser, call: string): Promise<T> {
  return window.evaluate(`testCore.${call}`) as Promise<T>
}

async function callTimes(browser: Browser): Promise<number[]> {
  return repeat(5, async () => {
    const times = await inWindow<number[]>(browser, 'callTimes(400)')
    return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)] as number
  })
}

async function largeAnswerTimes(browser: Browser): Promise<number[]> {
  const tabId = await inWindow<string>(browser, 'storePicture(8_000_000)')
  return repeat(5, async () => (await inWindow<{ ms: number }>(browser, `readPicture('${tabId}')`)).ms)
}

async function callsLeftBehind(browser: Browser): Promise<number[]> {
  await inWindow(browser, 'callTimes(10000)')
  return [await inWindow<number>(browser, 'openCallCount()')]
}

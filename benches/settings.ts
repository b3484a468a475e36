import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser } from '../host/browser.ts'
import { type Bench, inBrowser, repeat } from './bench.ts'

export const settingsBenches: Bench[] = [
  {
    name: 'first frame of the settings after a press',
    unit: 'ms',
    aim: 'under 150',
    run: () => inSettings('firstFrameMs'),
  },
  {
    name: 'first frame with what a search in the settings has found',
    unit: 'ms',
    aim: 'the next one, under 34',
    run: () => inSettings('searchMs', ['settings', 'browser-settings-search-input']),
  },
  {
    name: 'frames while 100,000 files are counted',
    unit: 'a second',
    aim: '60',
    run: () => inSettings('framesWhileCounting', ['settings', 'browser-settings-category-0'], addFiles),
  },
]

/** A figure of `tests/settings_window.tsx`, after presses on these elements. */
function inSettings(
  figure: string,
  presses: readonly string[] = [],
  prepare: (browser: Browser) => void = () => {},
): Promise<number[]> {
  return inBrowser(async (browser) => {
    prepare(browser)
    const { window } = browser
    await window.setViewport({ width: 1280, height: 800 })
    for (const key of presses) await window.locator(`[data-testid="${key}"]`).click()
    return repeat(7, async () => (await window.evaluate(`settingsFigures.${figure}()`)) as number)
  }, 'tests/settings_window.tsx')
}

function addFiles({ profile }: Browser): void {
  for (let folder = 0; folder < 100; folder++) {
    const path = join(profile.documents, `${folder}`)
    mkdirSync(path)
    for (let file = 0; file < 1000; file++) writeFileSync(join(path, `${file}`), 'x')
  }
}

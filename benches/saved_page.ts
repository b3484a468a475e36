import type { Page } from 'puppeteer-core'
import { pressKey } from '../tests/person_keys.ts'
import { type Bench, repeat } from './bench.ts'
import { whenKeyed, withPlaces } from './many_places.ts'

export const savedPageBenches: Bench[] = [
  {
    name: 'first page of a history with 100,000 visits',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inSavedPage('history', async (window) => {
        const shown = await whenKeyed(window, 'Control+h', 'rowOf("browser-history-scroll")')
        await pressKey(window, 'Control+w')
        await window.waitForFunction('!rowOf("browser-history-scroll")')
        return shown
      }),
  },
  {
    name: 'a letter typed into the search of that history',
    unit: 'ms',
    aim: 'under 50',
    run: () => typedLetters('history'),
  },
  {
    name: 'a letter typed into the search of 10,000 bookmarks',
    unit: 'ms',
    aim: 'under 50',
    run: () => typedLetters('bookmark'),
  },
  {
    name: 'another name for one of them',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inSavedPage('bookmark', async (window) => {
        const name = `Name ${Math.random()}`
        await window.locator('[data-testid^="bookmark-actions-"]:not([inert] *)').click()
        await window.locator('[data-testid="bookmark-action-rename"]').click()
        await window.waitForSelector('[data-testid="bookmark-title-editor-field"]:focus')
        await pressKey(window, 'Control+a')
        await window.keyboard.type(name)
        const renamed = `rowOf("browser-bookmarks-scroll")?.textContent.includes("${name}")`
        const time = await whenKeyed(window, 'Enter', renamed)
        await window.waitForSelector('[data-testid="bookmark-title-editor-field"]', { hidden: true })
        return time
      }),
  },
]

function typedLetters(segment: 'bookmark' | 'history'): Promise<number[]> {
  const list = segment === 'history' ? 'browser-history-scroll' : 'browser-bookmarks-scroll'
  const letters = ['7', '3', '5', '1'].values()
  let typed = ''
  return inSavedPage(segment, async (window) => {
    if (typed === '') await window.locator(`[data-testid="browser-${segment}-search"]`).click()
    const letter = letters.next().value ?? ''
    typed += letter
    return whenKeyed(window, letter, `rowOf("${list}")?.textContent.includes("Page ${typed}")`)
  })
}

async function inSavedPage(
  segment: 'bookmark' | 'history',
  measure: (window: Page) => Promise<number>,
): Promise<number[]> {
  return withPlaces({ visits: 100_000, bookmarks: 10_000 }, async (window) => {
    await window.evaluate(`
      globalThis.rowOf = (list) => [
        ...document.querySelectorAll('[data-testid="' + list + '"] [data-testid*="-list-item-"]'),
      ].find((row) => !row.closest('[inert]'))
    `)
    const isHistory = segment === 'history'
    await pressKey(window, isHistory ? 'Control+h' : 'Control+Shift+O')
    await window.waitForFunction(`rowOf("browser-${isHistory ? 'history' : 'bookmarks'}-scroll")`)
    await new Promise((resolve) => setTimeout(resolve, 3000))
    // The first time, what it needs is built.
    return (await repeat(4, () => measure(window))).slice(1)
  })
}

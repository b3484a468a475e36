import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, openBrowser } from '../host/browser.ts'
import { startTestStore, testExtension } from '../tests/extension_packages.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const extensionPopupBenches: Bench[] = [
  {
    name: "an extension's popup, from the press until it is seen, its worker asleep",
    unit: 'ms',
    aim: 'under 500',
    run: measurePopups,
  },
]

const size = { width: 1280, height: 800 }

async function measurePopups(): Promise<number[]> {
  const ends: (() => unknown)[] = []
  const extension = testExtension('settings')
  const store = await startTestStore({ after: (end) => ends.push(end) }, [extension])
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  mkdirSync(join(profile, 'support'))
  writeFileSync(join(profile, 'support/services.json'), JSON.stringify({ extensionStore: store.origin }))
  const address = `${store.origin}/detail/settings/${extension.id}`
  const browser = await openBrowser({ headless: true, urls: [address], profile, size })
  if (!browser) throw new Error('the profile is in use')
  const { window, chromium } = browser
  const page = await (await chromium.waitForTarget((target) => target.url() === address)).asPage()
  const allow = '[data-testid="browser-extension-permission-allow"]'
  while (!(await window.$(allow))) {
    await page.click('button')
    await new Promise((resolve) => setTimeout(resolve, 300))
  }
  await window.locator(allow).click()
  await window.waitForSelector(`[data-testid="browser-extension-action-${extension.id}"]`)
  const figures = await repeat(8, () => openPopup(browser, extension.id))
  await browser.close()
  for (const end of ends) await end()
  removeFolder(profile)
  return figures.slice(1)
}

async function openPopup({ window, chromium }: Browser, id: string): Promise<number> {
  const engine = await chromium.target().createCDPSession()
  const { targetInfos } = await engine.send('Target.getTargets')
  for (const { targetId, type, url } of targetInfos)
    if (type === 'service_worker' && url.includes(id)) await engine.send('Target.closeTarget', { targetId })
  await engine.detach()
  // A hand needs that long from the button's edge to the press.
  await window.hover(`[data-testid="browser-extension-action-${id}"]`)
  await new Promise((resolve) => setTimeout(resolve, 150))
  // Until its page has said how large it is, nobody sees it.
  const took = await window.evaluate(`(async () => {
    const begunAt = performance.now()
    document.querySelector('[data-testid="browser-extension-action-${id}"]').click()
    for (;;) {
      await new Promise(requestAnimationFrame)
      const popup = document.querySelector('[data-testid="browser-extension-popup"]')?.parentElement
      if (popup && getComputedStyle(popup).getPropertyValue('--glass-fade') > 0.5) return performance.now() - begunAt
    }
  })()`)
  await window.keyboard.press('Escape')
  await window.waitForFunction(`!document.querySelector('[data-testid="browser-extension-popup"]')`)
  return took as number
}

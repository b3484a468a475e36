import { type Bench, inBrowser, repeat } from './bench.ts'

export const menuBenches: Bench[] = [
  {
    name: 'first frame of the main menu after a press',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inBrowser(async ({ window }) => {
        await window.setViewport({ width: 1280, height: 800 })
        await window.waitForSelector('[data-testid="browser-desktop-menu"]')
        return repeat(7, async () => {
          const figure = await window.evaluate(pressMenu)
          await window.waitForSelector('[role="menu"]')
          await window.keyboard.press('Escape')
          await window.waitForSelector('[role="menu"]', { hidden: true })
          return Number(figure)
        })
      }, 'app/main.tsx'),
  },
]

/** The second frame begins when the first one has been handed over. */
const pressMenu = `new Promise((resolve) => {
  const beganAt = performance.now()
  document.querySelector('[data-testid="browser-desktop-menu"]').click()
  requestAnimationFrame(() => requestAnimationFrame(() => resolve(performance.now() - beganAt)))
})`

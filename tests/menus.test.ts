import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

const openMenu = '[data-glass-fading] [role="menu"]:not([inert] *, [inert])'

async function openMenus(context: TestContext) {
  const page = await openGallerySection(context, 'menus', { motion: 'reduced' })
  // A list that scrolls wants the finger for itself.
  await page.addStyleTag({ content: 'main { height: 3000px }' })
  const centre = async (selector: string) => {
    const box = await (await page.waitForSelector(selector))?.boundingBox()
    if (!box) throw new Error(`${selector} is not on the screen`)
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  }
  const centreOf = (key: string) => centre(`[data-testid="${key}"]`)
  return {
    page,
    centreOf,
    centreOfRow: (key: string) => centre(`${openMenu} [data-testid="${key}"]`),
    async holdFinger(key: string) {
      const { x, y } = await centreOf(key)
      const touch = await page.touchscreen.touchStart(x, y)
      await page.waitForSelector(openMenu)
      return { touch, x, y }
    },
    rightClick: async (key: string) => {
      const { x, y } = await centreOf(key)
      await page.mouse.click(x, y, { button: 'right' })
      await page.waitForSelector(openMenu)
    },
    gone: () => page.waitForSelector(openMenu, { hidden: true }),
    events: () => page.$eval('[data-testid="events"]', (output) => output.textContent),
    focused: () =>
      page.evaluate(() => {
        const { activeElement } = document
        return activeElement?.getAttribute('data-testid') ?? activeElement?.role
      }),
  }
}

test('a finger held on a row opens its menu, slides onto an entry and lifts there', async (context) => {
  const { page, holdFinger, centreOfRow, gone, events } = await openMenus(context)
  const { touch } = await holdFinger('bookmark-top')
  const copy = await centreOfRow('copy')
  await touch.move(copy.x, copy.y)
  await touch.end()
  await gone()
  await eventually(events, 'copy')
  assert.equal(await page.evaluate(() => scrollY), 0)
})

test('lifted in place or on a disabled entry, the finger taps nothing and the menu stays', async (context) => {
  const { page, holdFinger, centreOfRow, gone, events } = await openMenus(context)
  for (const key of ['bookmark-top', 'page-menu']) {
    const { touch, x, y } = await holdFinger(key)
    await touch.move(x + 10, y)
    await touch.end()
    const row = await centreOfRow(key === 'page-menu' ? 'share' : 'copy')
    await page.touchscreen.tap(row.x, row.y)
    await gone()
  }
  const { touch } = await holdFinger('bookmark-top')
  const disabled = await centreOfRow('pin')
  await touch.move(disabled.x, disabled.y)
  await touch.end()
  const open = await centreOfRow('open')
  await page.touchscreen.tap(open.x, open.y)
  await gone()
  await eventually(events, 'copy, share, open')
})

test('a held mouse, a right click and the menu key open the same menu', async (context) => {
  const { page, centreOf, centreOfRow, rightClick, gone, events, focused } = await openMenus(context)
  const { x, y } = await centreOf('bookmark-top')
  await page.mouse.move(x, y)
  await page.mouse.down()
  const open = await centreOfRow('open')
  await page.mouse.move(open.x, open.y)
  await page.mouse.up()
  await gone()

  await rightClick('bookmark-top')
  const copy = await centreOfRow('copy')
  await page.mouse.click(copy.x, copy.y, { button: 'right' })
  await gone()

  await page.focus('[data-testid="bookmark-top"]')
  await page.keyboard.press('ContextMenu')
  await page.waitForSelector(`${openMenu} :focus`)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await gone()
  await eventually(events, 'open, copy with title, copy')
  await eventually(focused, 'bookmark-top')
})

test('Back leaves the submenu first, Escape the whole menu', async (context) => {
  const { page, gone, focused, events } = await openMenus(context)
  const openSubmenu = async () => {
    await page.keyboard.press('ContextMenu')
    await page.waitForSelector(`${openMenu} :focus`)
    await page.keyboard.type('mo')
    await page.keyboard.press('ArrowRight')
    await page.waitForSelector(`${openMenu} [data-testid="reading"]:focus`)
  }
  await page.focus('[data-testid="bookmark-top"]')
  await openSubmenu()
  await page.mouse.click(900, 880, { button: 'back' })
  await eventually(focused, 'move')
  await page.mouse.click(900, 880, { button: 'back' })
  await gone()
  await openSubmenu()
  await page.keyboard.press('Escape')
  await gone()
  await openSubmenu()
  await page.keyboard.press('Enter')
  await gone()
  await eventually(events, 'reading')
})

test('what an entry opens gives the focus back to where the menu was opened', async (context) => {
  const { page, gone, focused } = await openMenus(context)
  await page.focus('[data-testid="bookmark-top"]')
  await page.keyboard.press('ContextMenu')
  await page.waitForSelector(`${openMenu} :focus`)
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[role="alertdialog"]')
  await gone()
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role="alertdialog"]', { hidden: true })
  await eventually(focused, 'bookmark-top')
})

test('an open menu follows its entries, leads sideways to what stands there, and closes by a click beside it', async (context) => {
  const { page, centreOf, centreOfRow, gone, focused } = await openMenus(context)
  await page.click('[data-testid="page-menu"]')
  const zoom = await centreOfRow('zoom')
  await page.mouse.click(zoom.x, zoom.y)
  await page.mouse.click(zoom.x, zoom.y)
  const textOfRow = () => page.$eval(`${openMenu} [data-testid="zoom"]`, (element) => element.textContent)
  await eventually(textOfRow, 'Zoom In120%')
  for (const [key, expected] of [
    ['End', 'new_tab'],
    ['ArrowLeft', 'all_tab_list'],
    ['ArrowLeft', 'all_tab_list'],
    ['ArrowRight', 'new_tab'],
  ] as const) {
    await page.keyboard.press(key)
    await eventually(focused, expected)
  }
  const button = await centreOf('page-menu')
  await page.mouse.click(button.x, button.y)
  await gone()
})

test('a menu is seen whole in every corner of a small window, and scrolls', async (context) => {
  const { page, gone, centreOfRow } = await openMenus(context)
  await page.setViewport({ width: 300, height: 240 })
  await page.addStyleTag({ content: '[data-testid="bookmark-top"] { position: fixed !important; inset: 0 }' })
  const corners = [
    [8, 8],
    [292, 8],
    [8, 232],
    [292, 232],
  ] as const
  for (const [x, y] of corners) {
    await page.mouse.click(x, y, { button: 'right' })
    await centreOfRow('open')
    const isWhole = () =>
      page.$eval(openMenu, (menu) => {
        const { left, top, right, bottom } = menu.getBoundingClientRect()
        const isInside = left >= 0 && top >= 0 && right <= 300 && bottom <= 240
        return isInside && menu.scrollHeight > menu.clientHeight
      })
    await eventually(isWhole, true)
    await page.keyboard.press('Escape')
    await gone()
  }
})

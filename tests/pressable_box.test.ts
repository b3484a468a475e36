import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

async function openBoxes(context: TestContext) {
  const page = await openGallerySection(context, 'press')
  const centre = async (key: string) => {
    const box = await page.$eval(`[data-testid="${key}"]`, (element) =>
      element.getBoundingClientRect().toJSON(),
    )
    return { x: box.x + 24, y: box.y + box.height / 2 }
  }
  return {
    page,
    centre,
    events: () => page.$eval('[data-testid="events"]', (output) => output.textContent),
    async hold(key: string) {
      const { x, y } = await centre(key)
      await page.mouse.move(x, y)
      const before = await page.$eval('[data-testid="events"]', (output) => output.textContent)
      await page.mouse.down()
      await page.waitForFunction(
        (text) => document.querySelector('[data-testid="events"]')?.textContent !== text,
        {},
        before,
      )
      await page.mouse.up()
    },
  }
}

test('a long press does not end in a tap, and right click and menu key mean the same', async (context) => {
  const { page, centre, events, hold } = await openBoxes(context)
  await hold('both')
  const { x, y } = await centre('both')
  await page.mouse.click(x, y)
  await page.mouse.click(x, y, { button: 'right' })
  await page.keyboard.press('ContextMenu')
  await page.click('[data-testid="held"]')
  await hold('held')
  await eventually(events, 'both held, both, both held, both held, held')
})

test('a middle click, or one with Control, opens aside what a click opens here', async (context) => {
  const { page, centre, events } = await openBoxes(context)
  const { x, y } = await centre('link')
  await page.mouse.click(x, y, { button: 'middle' })
  await page.keyboard.down('Control')
  await page.mouse.click(x, y)
  await page.keyboard.up('Control')
  await page.mouse.click(x, y)
  await eventually(events, 'aside, aside, here')
})

test('a finger that drifts further than the slop does not tap', async (context) => {
  const { page, centre, events } = await openBoxes(context)
  const drift = async (key: string) => {
    const { x, y } = await centre(key)
    const touch = await page.touchscreen.touchStart(x, y)
    await touch.move(x + 25, y)
    await touch.end()
  }
  await drift('tap')
  await drift('forgiving')
  await eventually(events, 'forgiving')
})

test('a finger taps, also after a mouse has passed over another box', async (context) => {
  const { page, centre, events } = await openBoxes(context)
  const other = await centre('forgiving')
  await page.mouse.move(other.x, other.y)
  const { x, y } = await centre('tap')
  await page.touchscreen.tap(x, y)
  await eventually(events, 'tap')
})

test('Enter and Space press the focused box, but not the row around a field', async (context) => {
  const { page, events } = await openBoxes(context)
  await page.focus('[data-testid="tap"]')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Space')
  await page.click('[data-testid="field"]')
  await page.keyboard.type('a b')
  await page.keyboard.press('Enter')
  const name = () => page.$eval('[data-testid="field"]', (field) => (field as HTMLInputElement).value)
  await eventually(async () => [await events(), await name()], ['tap, tap', 'a b'])
})

test('a box without callbacks is a disabled button that the keyboard skips', async (context) => {
  const { page, events } = await openBoxes(context)
  await page.click('[data-testid="disabled"]')
  await page.focus('[data-testid="held"]')
  await page.keyboard.press('Tab')
  assert.deepEqual(
    { focused: await focusedKey(page), events: await events(), buttons: await disabledButtons(page) },
    { focused: 'row', events: '', buttons: ['Disabled'] },
  )
})

function focusedKey(page: Page): Promise<string | null | undefined> {
  return page.evaluate(() => document.activeElement?.getAttribute('data-testid'))
}

async function disabledButtons(page: Page): Promise<(string | undefined)[]> {
  const { children = [] } = (await page.accessibility.snapshot({ interestingOnly: true })) ?? {}
  const all = children.flatMap((child) => [child, ...(child.children ?? [])])
  return all.filter(({ role, disabled }) => role === 'button' && disabled).map(({ name }) => name)
}

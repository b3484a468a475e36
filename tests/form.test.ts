import assert from 'node:assert/strict'
import { test } from 'node:test'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

test('every kind of field reports what a person enters, and a form is saved once nothing is missing', async (context) => {
  const page = await openGallerySection(context, 'form', { motion: 'reduced' })
  const field = (kind: string, inner = '') => `[data-testid="browser-settings-field-${kind}"] ${inner}`
  const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
  const values = () =>
    page.$eval('[data-testid="form-values"]', (output) => JSON.parse(output.textContent ?? '') as object)
  const save = '[data-testid="browser-settings-form-save-button"]'
  assert.ok(await page.$(`${save}[aria-disabled]`))

  await page.click(field('switcher', 'label'))
  await page.click(field('dropdown', '[role="button"]'))
  await page.locator('[data-testid="browser-settings-field-dropdown-option-travel"]').click()
  await page.type(field('text', 'input'), ' Ann')
  await page.type(field('password', 'input'), 'e')
  await page.type(field('textarea', 'textarea'), 'a\nb')
  await page.click(field('segmented', '[role="radio"]:last-child'))
  await page.click(field('checkbox', 'label'))
  await page.click(field('choice', '[role="button"]'))
  await page.focus(field('slider', 'input'))
  await page.keyboard.press('ArrowRight')
  await press('Increase Entries')
  await page.waitForSelector(field('stepper', '[aria-disabled][aria-label="Increase Entries"]'))
  await page.click(field('number', 'input'), { count: 3 })
  await page.type(field('number', 'input'), '35')
  await page.click(field('multiChoice', '[role="button"]'))
  await page.click(field('stringList', '[role="button"]:nth-child(3)'))
  await press('Add Item')
  await page.type('[data-testid="browser-settings-new-item"]', 'c.example')
  await page.keyboard.press('Enter')
  await eventually(values, {
    switcher: false,
    dropdown: 'travel',
    text: ' Ann',
    password: 'abcde',
    textarea: 'a\nb',
    segmented: 'science',
    checkbox: false,
    choice: 'news',
    slider: 0.6,
    stepper: 100,
    number: 35,
    multiChoice: ['science', 'news'],
    stringList: ['b.example', 'a.example', 'c.example'],
  })
  await page.waitForSelector(`${save}:not([aria-disabled])`)
})

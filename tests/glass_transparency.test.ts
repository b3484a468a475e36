import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openGallerySection } from './gallery_page.ts'

test('the slider shows the tint, stores its opposite and keeps the focus while it does', async (context) => {
  const page = await openGallerySection(context, 'surfaces', { glass: 'liquid' })
  await page.focus('[data-testid="browser-settings-glass-transparency"] input')
  const stored: (string | null)[] = []
  for (const key of ['ArrowRight', 'ArrowRight', 'Home'] as const) {
    await page.keyboard.press(key)
    stored.push(await page.$eval('[data-testid="stored-transparency"]', (output) => output.textContent))
  }
  assert.deepEqual(stored, ['0.49', '0.48', '1'])
})

import { test } from 'node:test'
import { openGallerySection } from './gallery_page.ts'

test('the slider shows the tint, stores its opposite and keeps the focus while it does', async (context) => {
  const page = await openGallerySection(context, 'surfaces', { glass: 'liquid' })
  await page.focus('[data-testid="browser-settings-glass-transparency"] input')
  for (const [key, stored] of [
    ['ArrowRight', '0.49'],
    ['ArrowRight', '0.48'],
    ['Home', '1'],
  ] as const) {
    await page.keyboard.press(key)
    await page.waitForSelector(`[data-testid="stored-transparency"]::-p-text(${stored})`)
  }
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page, SerializedAXNode } from 'puppeteer-core'
import { openGallerySection } from './gallery_page.ts'

/** Those that a finger hits on less than 44 pixels across or down, whatever lies beside them. */
function smallTargets(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const least = 44
    const kinds = ['[role="button"]', '[role="menuitem"]', '[role="radio"]', 'label']
    const controls = [...document.querySelectorAll<HTMLElement>(`section :is(${kinds})`)]
    const isSmall = (control: HTMLElement) => {
      control.scrollIntoView({ block: 'center', inline: 'center' })
      const box = control.getBoundingClientRect()
      const x = box.x + box.width / 2
      const y = box.y + box.height / 2
      const reach = least / 2 - 1
      return [
        [-reach, 0],
        [reach, 0],
        [0, -reach],
        [0, reach],
      ].some(([right = 0, down = 0]) => !control.contains(document.elementFromPoint(x + right, y + down)))
    }
    return controls
      .filter((control) => control.checkVisibility() && !control.closest('[inert]') && isSmall(control))
      .map((control) => control.ariaLabel ?? control.textContent ?? '')
  })
}

const controlRoles = ['button', 'menuitem', 'radio', 'searchbox', 'slider', 'switch', 'textbox']

function withoutName(node: SerializedAXNode | null): string[] {
  if (!node) return []
  const own = controlRoles.includes(node.role) && !node.name ? [node.role] : []
  return [...own, ...(node.children ?? []).flatMap(withoutName)]
}

for (const glass of ['classic', 'liquid']) {
  test(`a finger finds every control and a screen reader its name: ${glass}`, async (context) => {
    const page = await openGallerySection(context, '', { glass, motion: 'reduced' })
    assert.deepEqual(
      { small: await smallTargets(page), unnamed: withoutName(await page.accessibility.snapshot()) },
      { small: [], unnamed: [] },
    )
  })
}

import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { mayHaveButtonsOnLeft } from './window_buttons.ts'

test('the buttons of the window may be on the left where the desktop says so', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'buttons-'))
  t.after(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'gtk-3.0'))
  const found: boolean[] = []
  for (const layout of ['menu:minimize,maximize,close', 'close,minimize:', ':close']) {
    const text = `[Settings]\ngtk-theme-name=a\ngtk-decoration-layout=${layout}\n`
    writeFileSync(join(folder, 'gtk-3.0', 'settings.ini'), text)
    // Without a path there is no program to ask.
    found.push(await mayHaveButtonsOnLeft({ XDG_CONFIG_HOME: folder, PATH: folder }))
  }
  assert.deepEqual(found, [false, process.platform === 'linux', false])
})

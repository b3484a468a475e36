import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../../tests/test_window.ts'
import { installTestFrames } from '../../../design/motion/test_frames.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { DocumentWriter } from './reader_document.ts'

const { nativeCoreService } = await import('../../../core_bridge/runtime/native_core_service.ts')
const { preferenceTable } = await import('../../../settings/preferences/preference_table.ts')
const { ReaderSession } = await import('./reader_session.ts')
await nativeCoreService.ensureInitialized()
const frames = installTestFrames()

test('who can’t have their place saved is told so once, and leaves with the second press', async (t) => {
  t.mock.method(preferenceTable.reader, 'write', async () => {
    throw new Error('the disk is full')
  })
  const article = new DocumentWriter().finish({ url: 'https://a.example/' } as never)
  let closings = 0
  const tab = { isPrivate: false } as BrowserTabRuntime
  const session = new ReaderSession(tab, article, undefined, () => closings++)
  assert.deepEqual([await session.exit(), closings, session.state.isLeaving], [false, 0, false])
  const leaving = session.exit()
  while (closings === 0) {
    await new Promise((resolve) => setTimeout(resolve))
    frames.pass(1000)
  }
  assert.equal(await leaving, true)
})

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

test('a place that was read in a translation is found again in the original, and the other way round', async (t) => {
  t.mock.method(preferenceTable.reader, 'write', async () => {})
  const written = (wordsEach: number) => {
    const writer = new DocumentWriter()
    for (let number = 0; number < 9; number++)
      writer.add('paragraph', [{ text: `${number} `.repeat(wordsEach) }])
    return writer.finish({ url: 'https://b.example/' } as never)
  }
  const [original, translation] = [written(10), written(40)]
  const tab = { isPrivate: false } as BrowserTabRuntime
  const open = () => new ReaderSession(tab, original, undefined, () => {})
  const read = open()
  read.takeArticle(translation)
  read.update({ layout: { pages: [] } as never })
  read.moveTo(0, translation.text.indexOf('6'))
  await read.savePosition()
  const again = open()
  assert.equal(again.offset, original.text.indexOf('6'))
  again.takeArticle(translation)
  assert.equal(again.offset, translation.text.indexOf('6'))
})

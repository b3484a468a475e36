import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { windowFolder } from '../host/browser.ts'
import type { TestCore } from './core_window.ts'
import { eventually } from './eventually.ts'
import { openPageWindow } from './test_pages.ts'

declare const testCore: TestCore

const { browser } = await openPageWindow('tests/core_window.ts')

test('a large answer comes whole, and no later one before it', async () => {
  const tabId = await browser.window.evaluate(() => testCore.storePicture(500_000))
  const { length, isWhole } = await browser.window.evaluate((id) => testCore.readPicture(id), tabId)
  assert.deepEqual({ length, isWhole }, { length: 500_000, isWhole: true })
  const order = await browser.window.evaluate((id) => testCore.answerOrder(id), tabId)
  assert.equal(order[0], 'large')
  assert.ok(order.includes('small'))
})

test('the window reads private bytes once and a private file in parts; neither can run in it', async () => {
  const read = (path: string) =>
    browser.window.evaluate(async (address) => {
      const answer = await fetch(address)
      return answer.ok ? answer.text() : answer.status
    }, path)
  const runs = (path: string) =>
    browser.window.evaluate(
      (address) =>
        new Promise<boolean>((resolve) => {
          const script = document.createElement('script')
          const policy = { createScriptURL: (url: string) => url }
          const types = (
            globalThis as unknown as {
              trustedTypes: { createPolicy(name: string, rules: object): typeof policy }
            }
          ).trustedTypes
          script.src = types.createPolicy('test', policy).createScriptURL(address)
          script.onload = () => resolve(true)
          script.onerror = () => resolve(false)
          document.head.append(script)
        }),
      path,
    )
  const program = 'globalThis.ran = true'
  const bytes = browser.contents.offer(new TextEncoder().encode(program))
  assert.deepEqual([await read(bytes), await read(bytes)], [program, 404])
  const file = join(browser.profile.support, 'program.js')
  writeFileSync(file, program)
  const path = browser.contents.offer({ file })
  assert.deepEqual(
    [await read(path), await read(`${path}?from=11&to=14`), await read(`${path}?from=17&to=99`)],
    [program, 'ran', 'true'],
  )
  const picture = browser.contents.offer({ file: join(windowFolder, 'icon.png') })
  const width = await browser.window.evaluate(async (address) => {
    const image = new Image()
    image.src = address
    await image.decode()
    return image.naturalWidth
  }, picture)
  assert.equal(width, 512)
  assert.equal(await runs(path), false)
  assert.equal(await runs('/before_program.js'), true)
})

test('when the core ends in the middle of calls, each fails with words a person reads, and the next call works', async () => {
  const failures = browser.window.evaluate(() => testCore.callUntilFailure())
  await new Promise((resolve) => setTimeout(resolve, 50))
  await browser.core.kill()
  const texts = await failures
  assert.ok(texts.length > 0)
  for (const text of texts) assert.match(text, /^操作未能完成，请重试/)
  assert.equal(await browser.window.evaluate(() => testCore.callOnce()), 'answered')
  // A core that has just started is told which installation it is, beside other calls.
  await eventually(() => browser.window.evaluate(() => testCore.openCallCount()), 0)
})

test('files that the person chooses come into a notebook, wherever they lie', async () => {
  const { window } = browser
  const paths = ['讲义.txt', 'notes.md'].map((name) => join(browser.profile.support, name))
  for (const path of paths) writeFileSync(path, `Said in ${path.endsWith('md') ? 'notes' : '讲义'}.`)
  const chooser = window.waitForFileChooser()
  const learned = window.evaluate(() => testCore.learnFromFiles())
  await (await chooser).accept(paths)
  assert.deepEqual(await learned, ['讲义.txt: Said in 讲义.', 'notes.md: Said in notes.'])
})

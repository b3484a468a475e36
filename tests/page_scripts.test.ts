import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { JSHandle } from 'puppeteer-core'
import type { ScriptedTestPage, TestScripts } from './page_scripts_window.ts'
import type { OpenPage } from './page_window.ts'
import { openPageWindow, TestPage } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

declare const testScripts: TestScripts
const { browser } = await openPageWindow('tests/page_scripts_window.ts')

async function openScripted() {
  const handle = await browser.window.evaluateHandle(() => testScripts.open())
  const page = new TestPage(browser, handle as unknown as JSHandle<OpenPage>)
  return {
    page,
    inWindow: <R>(work: (page: ScriptedTestPage) => R) => page.run(work as never) as Promise<Awaited<R>>,
  }
}

test('first look', async (t) => {
  const site = await startTestSite(t, { '/': '<title>First</title><input><a href="foo:x">x</a>' })
  const { page, inWindow } = await openScripted()
  await page.load(site.url('/'))
  console.log(await inWindow((p) => p.probe()), await inWindow((p) => p.describe()))
  const web = await page.web(site.url('/'))
  await web.type('input', 'hello')
  console.log(
    await inWindow((p) => p.command({ plugin: 'browser_page_interaction', command: 'hasPendingFormEdits' })),
  )
  console.log(await inWindow((p) => p.command({ plugin: 'browser_page_identity', command: 'getSnapshot' })))
  console.log(JSON.stringify(await inWindow((p) => p.said)))
  await web.click('a')
  await new Promise((r) => setTimeout(r, 500))
  console.log(JSON.stringify(await inWindow((p) => p.said.slice(-4))))
  console.log(await inWindow((p) => p.article().catch(String)))
})

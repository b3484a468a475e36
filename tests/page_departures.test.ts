import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('a page with something unsaved is left only when the person agrees, whichever way it goes', async (t) => {
  const site = await startTestSite(t, {
    '/next': '<title>Next</title>',
    '/': `<title>Form</title><input><a href="/next">next</a>
      <script>onbeforeunload = () => document.querySelector('input').value ? 'unsaved' : undefined</script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.run(({ view }) => view.focus())
  await web.click('input')
  await web.keyboard.type('text')
  await web.click('a')
  assert.deepEqual(await page.event('onJsBeforeUnload'), [{ url: site.url('/') }])
  await page.run(({ view }, url) => view.loadUrl({ url }), site.url('/next'))
  await page.event('onJsBeforeUnload')
  assert.deepEqual([await web.title(), await web.$eval('input', ({ value }) => value)], ['Form', 'text'])

  await page.run(({ answers }) => {
    answers.onJsBeforeUnload = () => ({ action: 'CONFIRM' })
  })
  await web.click('a')
  await page.event('onTitleChanged', 'Next')
})

test('when a page loses its process, all of its site say so and reload, and other sites never notice', async (t) => {
  const site = await startTestSite(t, { '/a': '<title>A</title>', '/b': '<title>B</title>' })
  const otherSite = await startTestSite(t, { '/': '<title>Other</title>' })
  const pages = [await window.open(), await window.open(), await window.open()]
  const urls = [site.url('/a'), site.url('/b'), otherSite.url('/').replace('127.0.0.1', 'localhost')]
  for (const [index, page] of pages.entries()) await page.load(urls[index] as string)
  const [first, second, other] = pages as [(typeof pages)[0], (typeof pages)[0], (typeof pages)[0]]

  await first.run(({ view }) => view.terminate())
  for (const page of [first, second]) {
    assert.deepEqual(await page.event('onRenderProcessGone'), [{ didCrash: true }])
    await page.forgetEvents()
    await page.run(({ view }) => view.reload())
    await page.event('onLoadStop')
  }
  assert.equal(await other.run(({ view }) => view.evaluateJavascript('document.title')), 'Other')
  assert.ok(!(await other.run(({ recorded }) => recorded.some(([name]) => name === 'onRenderProcessGone'))))
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('find counts what a person can read, in frames and components too, and goes around', async (t) => {
  const site = await startTestSite(t, {
    '/frame': '<p>a needle in a frame</p>',
    '/': `<title>needle</title><style>p { margin: 2000px 0 0 }</style><script>/* needle */</script>
      <p>One <b>nee</b>dle</p><p hidden>needle</p><p>nee</p><p>dle</p><p>NEEDLE  and   thread</p><own-part></own-part>
      <script>document.querySelector('own-part').attachShadow({ mode: 'open' }).innerHTML = '<p>needle</p>'</script>
      <iframe src="/frame"></iframe>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const find = async (work: 'findAll' | 'findNext', argument: string | boolean) => {
    await page.run(({ view }, name, value) => view[name](value as never), work, argument)
    const [active, count] = await page.event('onFindResultReceived')
    return [active, count]
  }
  assert.deepEqual(await find('findAll', 'needle'), [0, 4])
  assert.deepEqual(await find('findNext', false), [3, 4])
  assert.deepEqual(await find('findNext', true), [0, 4])
  assert.deepEqual(await find('findNext', true), [1, 4])
  const isSeen = `(rect => rect.top >= 0 && rect.bottom <= innerHeight)(document.querySelectorAll('p')[4].getBoundingClientRect())`
  assert.equal(await page.run(({ view }, source) => view.evaluateJavascript(source), isSeen), true)
  assert.deepEqual(await find('findAll', 'needle and THREAD'), [0, 1])
  assert.deepEqual(await find('findAll', 'nothing'), [0, 0])
  await page.run(({ view }) => view.clearMatches())
  assert.equal(await (await page.web(site.url('/'))).evaluate(() => CSS.highlights.size), 0)
})

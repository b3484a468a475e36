import assert from 'node:assert/strict'
import { test } from 'node:test'
import { eventually, patienceMs } from './eventually.ts'
import { drawn } from './test_browser.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

/** All of them, the active one included. */
async function waitForMarks(count: number): Promise<void> {
  await window.browser.window.waitForFunction(
    (wanted) => {
      const paths = document.querySelectorAll('[data-testid="match-marks"] path')
      const drawn = Array.from(paths, (path) => path.getAttribute('d') ?? '').join('')
      return drawn.split('M').length - 1 === wanted
    },
    {},
    count,
  )
}

test('find counts what a person can read, in frames and components too, and goes around', async (t) => {
  const site = await startTestSite(t, {
    '/frame': '<p>a needle in a frame</p>',
    '/': `<title>needle</title><style>p { margin: 2000px 0 0 }</style><script>/* needle */</script>
      <p>One <b>nee</b>dle</p><p hidden>needle</p><p>nee</p><p>dle</p><p>NEEDLE  and   thread</p><own-part></own-part>
      <script>document.querySelector('own-part').attachShadow({ mode: 'open' }).innerHTML = '<p>needle</p>'</script>
      <iframe src="/frame"></iframe><p>これは<ruby>漢<rt>かん</rt>字<rt>じ</rt></ruby>です</p>`,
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
  await eventually(() => page.run(({ view }, source) => view.evaluateJavascript(source), isSeen), true)
  assert.deepEqual(await find('findAll', 'needle and THREAD'), [0, 1])
  assert.deepEqual(await find('findAll', '漢字です'), [0, 1])
  assert.deepEqual(await find('findAll', 'かんじ'), [0, 1])
  assert.deepEqual(await find('findAll', 'nothing'), [0, 0])
  await page.run(({ view }) => view.clearMatches())
})

test('a page that watches everything about itself learns nothing of a search but what stays selected', async (t) => {
  const site = await startTestSite(t, {
    '/frame': '<p>a needle in a frame</p>',
    '/': `<!doctype html><body><p>One needle</p><p>and <b>nee</b>dle</p><iframe src="/frame"></iframe><script>
      const noticed = []
      const watch = () => {
        const note = (what) => noticed.push(what)
        for (const type of [EventTarget, Node, Document, Element, HTMLElement, Range, Selection, CSSStyleSheet]) {
          const own = Object.getOwnPropertyDescriptors(type.prototype)
          for (const [name, { value, get }] of Object.entries(own)) {
            if (name === 'constructor') continue
            const wrap = (work) => function (...values) {
              note(type.name + '.' + name)
              return work.apply(this, values)
            }
            if (typeof value === 'function') type.prototype[name] = wrap(value)
            else if (get) Object.defineProperty(type.prototype, name, { get: wrap(get) })
          }
        }
      }
      const look = () => {
        const before = noticed.length
        const { adoptedStyleSheets, styleSheets, activeElement } = document
        const found = [CSS.highlights.size, adoptedStyleSheets.length, styleSheets.length, activeElement.tagName]
        found.push(getSelection().rangeCount, Object.keys(globalThis).length)
        noticed.length = before
        return found.join()
      }
      new MutationObserver((changes) => noticed.push(...changes.map(({ type }) => type)))
        .observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
      for (const type of ['selectionchange', 'focusin', 'focusout', 'beforematch', 'toggle', 'select'])
        addEventListener(type, () => noticed.push(type), true)
      </script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await web.evaluate('watch()')
  const look = () => web.evaluate('look()')
  const before = await look()
  await page.run(({ view }) => view.findAll('needle'))
  for (const step of [1, 2, 3]) {
    await waitForMarks(3)
    assert.equal(await look(), before, `at step ${step}`)
    await page.run(({ view }) => view.findNext(true))
  }
  await page.run(({ view }) => view.clearMatches())
  await waitForMarks(0)
  assert.equal(await look(), before)
  const noticed = () => web.evaluate('[...new Set(noticed)]')
  assert.deepEqual(await noticed(), [])
  await web.evaluate('document.body.title = "mark"')
  assert.deepEqual(await noticed(), ['Document.body', 'attributes'])

  // What has been found stays selected.
  await web.evaluate('noticed.length = 0')
  await page.run(({ view }) => view.findAll('needle'))
  await page.run(({ view }) => view.finishFind())
  await eventually(noticed, ['selectionchange'])
})

test('marks stand over the words, wherever these go, and let clicks through', async (t) => {
  const word = `<b id="word">needle</b><script>
    const word = document.getElementById('word')
    const tell = () => parent.postMessage(word.getBoundingClientRect().toJSON(), '*')
    addEventListener('scroll', tell)
    tell()
  </script>`
  const other = await startTestSite(t, {
    '/': `<p style="margin-top: 900px">${word}<p style="height: 900px">`,
  })
  const site = await startTestSite(t, {
    '/': `<!doctype html><style>
        body { margin: 0; height: 4000px; scroll-behavior: smooth }
        iframe { position: absolute; top: 2000px; left: 40px; border: 7px solid; padding: 5px; scale: 0.5 }
      </style>
      <p style="margin: 300px 80px">A <b id="first" onclick="document.title = 'clicked'">needle</b></p>
      <iframe src="${other.origin.replace('127.0.0.1', 'localhost')}"></iframe>
      <script>
        const frame = document.querySelector('iframe')
        let inFrame
        onmessage = ({ data }) => { inFrame = data }
        const places = {
          first: () => document.getElementById('first').getBoundingClientRect(),
          framed() {
            const { left, top } = frame.getBoundingClientRect()
            const { x, y, width, height } = inFrame
            return { x: left + (12 + x) / 2, y: top + (12 + y) / 2, width: width / 2, height: height / 2 }
          },
        }
      </script>`,
    '/next': 'needle',
  })
  let zoom = 1.25
  const page = await window.open({ initialSettings: { pageZoom: zoom } })
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  const { window: screen } = window.browser
  /** The page may still be moving: the mark must come to stand over the word. */
  const waitForActiveMark = async (name: 'first' | 'framed') => {
    const givesUpAt = Date.now() + patienceMs
    for (;;) {
      const { x, y, width, height } = (await web.evaluate(
        `(({ x, y, width, height }) => ({ x, y, width, height }))(places.${name}())`,
      )) as DOMRect
      const word = [x, y, width, height].map((value) => value * zoom)
      const mark = await screen.evaluate(() => {
        const path = document.querySelector<SVGPathElement>('[data-testid="match-marks"] path:last-child')
        const box = path?.getBBox()
        return box ? [box.x, box.y, box.width, box.height] : []
      })
      const isOver = word.every((value, index) => Math.abs(value - (mark[index] ?? Number.NaN)) < 1)
      const isInSight = (word[1] ?? -1) >= 0 && (word[1] ?? 0) < 800
      if (isOver && isInSight) return word as [number, number, number, number]
      if (Date.now() > givesUpAt) assert.fail(`the mark at ${mark} is not over the word at ${word}`)
    }
  }
  await page.run(({ view }) => view.findAll('needle'))
  await waitForActiveMark('first')
  await web.evaluate(() => scrollBy({ top: 120, behavior: 'instant' }))
  const [x, y, width, height] = await waitForActiveMark('first')
  await screen.mouse.click(x + width / 2, y + height / 2)
  await page.event('onTitleChanged', 'clicked')
  zoom = 1.5
  await page.run(({ view }, pageZoom) => view.setSettings({ ...view.getSettings(), pageZoom }), zoom)
  await waitForActiveMark('first')
  await page.run(({ view }) => view.findNext(true))
  await waitForActiveMark('framed')
  await web.evaluate(() => scrollBy({ top: 50, behavior: 'instant' }))
  await waitForActiveMark('framed')

  // A bar lies over most of the page, and over the word.
  await web.evaluate(() => scrollTo({ top: 0, behavior: 'instant' }))
  await page.run(({ view }) => view.findAll('needle', { coveredBelow: 700 }))
  const [, top, , tall] = await waitForActiveMark('first')
  assert.ok(top + tall <= 100, `the word is at ${top}`)
  await page.load(site.url('/next'))
  await waitForMarks(0)
})

test('a match comes into sight in a page that is wider than its phone', async (t) => {
  const site = await startTestSite(t, {
    '/': `<!doctype html><meta name="viewport" content="width=device-width, initial-scale=1">
      <div style="width: 4000px; height: 10px"></div><p style="margin: 1800px 0 600px 1500px">needle`,
  })
  const page = await window.open({ initialSettings: { preferredContentMode: 'MOBILE' } })
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.run(({ view }) => view.findAll('needle', { coveredBelow: 100 }))
  const isSeen = () =>
    web.evaluate(() => {
      const text = document.createRange()
      text.selectNodeContents(document.querySelector('p') as Element)
      const { left, top, right, bottom } = text.getBoundingClientRect()
      const { offsetLeft, offsetTop, width, height } = visualViewport as VisualViewport
      const isAcross = left >= offsetLeft && right <= offsetLeft + width
      return isAcross && top >= offsetTop && bottom <= offsetTop + height - 100
    })
  await eventually(isSeen, true)
  await waitForMarks(1)
  await page.run(({ view }) => view.clearMatches())
})

test('only words that can be seen are marked', async (t) => {
  const site = await startTestSite(t, {
    '/': `<!doctype html><style>
        header { position: fixed; inset: 0 0 auto; height: 60px; background: white }
        section { height: 50px; overflow: auto; position: relative }
        .card { position: relative }
        .card a { position: absolute; inset: 0 }
        .aloud { position: absolute; width: 1px; height: 1px; overflow: hidden }
      </style>
      <header></header><p>needle under the header</p>
      <p style="margin-top: 60px" class="card">needle under a link over the whole card<a href="#"></a></p>
      <section>needle<p style="margin-top: 100px">needle needle scrolled away</p></section>
      <p class="aloud">needle to be read aloud</p><p style="opacity: 0">needle</p>
      <p style="margin-top: 2000px">needle far below</p>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.run(({ view }) => view.findAll('needle'))
  await page.run(({ view }) => view.findNext(true))
  await waitForMarks(2)
  const web = await page.web(site.url('/'))
  await web.evaluate(() => document.querySelector('section')?.scrollBy({ top: 200, behavior: 'instant' }))
  await waitForMarks(3)
  await web.evaluate(() => document.querySelector('header')?.remove())
  await waitForMarks(4)
  await page.run(({ view }) => view.close())
})

test('marks go where their page goes, and when it scrolls without scripts too', async (t) => {
  const site = await startTestSite(t, {
    '/': '<!doctype html><p>needle</p><p style="margin: 300px 0 2000px">needle</p>',
  })
  const page = await window.open({ initialSettings: { javaScriptEnabled: false } })
  await page.load(site.url('/'))
  await page.run(({ view }) => view.findAll('needle'))
  await waitForMarks(2)
  /** Whether the marks lie right over the page, wherever that is drawn. */
  const areInPlace = () =>
    window.browser.window.evaluate(() => {
      const marks = document.querySelector('[data-testid="match-marks"]')
      const [page, drawn] = [marks?.previousElementSibling, marks].map((element) => {
        const { left, top, width, height } = (element as Element).getBoundingClientRect()
        return [left, top, width, height].join()
      })
      return page === drawn && drawn
    })
  const resize = (height: number) =>
    page.run(({ view }, given) => view.place({ left: 0, top: 0, width: 900, height: given }), height)
  await resize(200)
  await waitForMarks(1)
  await resize(700)
  await waitForMarks(2)
  await page.run(({ view }) =>
    view.place({
      left: 0,
      top: 0,
      width: 900,
      height: 700,
      frame: { left: 90, top: 40, width: 450, height: 200, radius: 8 },
    }),
  )
  await eventually(areInPlace, '90,40,450,350')
  await page.run(({ view }) => view.place(undefined))
  await eventually(areInPlace, '0,0,0,0')
  await resize(700)
  await page.run(({ view }) => view.evaluateJavascript('scrollBy(0, 100)'))
  await waitForMarks(1)
  await page.run(({ view }) => view.evaluateJavascript('scrollBy(0, -100)'))
  await waitForMarks(2)
  await page.run(({ view }) => view.close())
  await waitForMarks(0)
})

test('what is seen is found, also when it came later', async (t) => {
  const site = await startTestSite(t, {
    '/': `<!doctype html><body><p>It’s <b>a</b> <i>naïve</i><br>re\u00adsult</p><input value="some words"><input type="password" value="secret">
      <select><option>other</option><option selected>chosen one</option></select><textarea>long remark</textarea>
      <details><summary>More</summary>folded away</details><div id="later"></div>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const find = async (work: 'findAll' | 'findNext', argument: string | boolean) => {
    await page.run(({ view }, name, value) => view[name](value as never), work, argument)
    const [active, count] = await page.event('onFindResultReceived')
    return [active, count]
  }
  const counts: [query: string, count: number][] = [
    ["it's a naive result", 1],
    ['some words', 1],
    ['chosen one', 1],
    ['remark', 1],
    ['other', 0],
    ['secret', 0],
    ['folded', 0],
    ['late', 0],
  ]
  for (const [query, count] of counts) assert.deepEqual(await find('findAll', query), [0, count], query)
  const add = (html: string) =>
    page.run(
      ({ view }, source) => view.evaluateJavascript(source),
      `later.innerHTML += ${JSON.stringify(html)}`,
    )
  await add('<p>late</p><p>late</p>')
  assert.deepEqual(await find('findNext', true), [0, 2])
  assert.deepEqual(await find('findNext', true), [1, 2])
  await page.run(({ view }) =>
    view.evaluateJavascript(`later.insertAdjacentHTML('beforeend', '<p>late</p>')`),
  )
  assert.deepEqual(await find('findNext', true), [2, 3])
  await page.run(({ view }) => view.close())
})

test('closing a search leaves the keyboard to whoever has gone on in the page', async (t) => {
  const site = await startTestSite(t, {
    '/frame': '<input>',
    '/': '<!doctype html><p>needle</p><p>needle</p><input><iframe src="/frame"></iframe>',
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await drawn(web)
  const finish = async () => {
    await page.run(({ view }) => view.finishFind())
    return web.evaluate(() => document.activeElement?.localName)
  }
  for (const [frame, used] of [
    [web.frames()[0], 'input'],
    [web.frames()[1], 'iframe'],
  ] as const) {
    await page.run(({ view }) => view.findAll('needle'))
    await frame?.click('input')
    assert.equal(await finish(), used)
    // They may still search on from there.
    await page.run(({ view }) => view.findAll('needle'))
    await frame?.click('input')
    await page.run(({ view }) => view.findNext(true))
    assert.equal(await finish(), 'body')
  }
  await page.run(({ view }) => view.close())
})

/*
 * Drives a browser window through filling in, highlighting, saving and closing PDF forms, then
 * reads the saved files with pdf.js to see what another program finds in them. The documents come
 * from pdfFile; field and shownEntries look at the screen, notesIn and readForm at a file. Steps
 * within a test build on each other, since open tabs, the caret and the names of saved files carry
 * over. Tests that open a second browser hand it the profile of the first. The last test needs no
 * window and calls putEntries directly.
 */
import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { Page } from 'puppeteer-core'
import { putEntries } from '../app/browser/reader/pdf/pdf_entries.ts'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

/**
 * Four fields stand on the first page and one on the sixth, so that Tab has to lead over pages
 * that need not be drawn yet. notesIn reads pages one and six, so a document given to it needs at
 * least six.
 */
const classicForm = pdfFile([
  {
    lines: ['Application'],
    fields: [
      { name: 'Name', values: [''] },
      { name: 'Note', values: ['As printed'] },
      { name: 'Agreed', values: [] },
      { name: 'Colour', values: ['Red', 'Blue'] },
    ],
  },
  ...Array.from({ length: 4 }, () => ({ lines: ['Instructions'] })),
  { lines: ['Address'], fields: [{ name: 'City', values: [''] }] },
])

/** As most programs write them now: where things lie is told by an object, and no table of text. */
function withPackedTable(file: Buffer): Buffer {
  // Latin-1 gives one character for each byte, so numbers found in the text are still places in
  // the file.
  const text = file.toString('latin1')
  // Size is one more than the highest object number, which makes it the number of the object
  // appended below. The root's number is skipped: the catalog is the first object pdfFile adds, so
  // it is written as 1.
  const [size = 0, , before = 0] =
    /\/Size (\d+) \/Root (\d+).*startxref\n(\d+)/s.exec(text)?.slice(1).map(Number) ?? []
  const place = Buffer.alloc(4)
  place.writeUInt32BE(file.length)
  // The table has one row, for itself, and Prev leads to the older table for all other objects. W
  // [1 4 0] makes a row of 1 + 4 + 0 = 5 bytes, hence the Length: the kind of entry, then the
  // place, big-endian. That place is file.length, as the object begins right behind the old end.
  const table = `${size} 0 obj\n<< /Type /XRef /Size ${size + 1} /Index [${size} 1] /W [1 4 0] /Root 1 0 R /Prev ${before} /Length 5 >>`
  const row = `\x01${place.toString('latin1')}`
  const end = `${table}\nstream\n${row}\nendstream\nendobj\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.concat([file, Buffer.from(end, 'latin1')])
}

/**
 * The test about Back takes classicForm itself, so saving is tried with both kinds of table.
 */
const form = withPackedTable(classicForm)

const field = (name: string) => `.pdf-pages [name="${name}"]`

/** Of the fields on pages that are drawn now. */
function shownEntries(window: Page): Promise<Record<string, unknown>> {
  // A box to tick tells its state by checked, not by its value. Pages that aren't drawn add
  // nothing, so the result depends on where the document is scrolled.
  return window.$$eval('.pdf-pages :is(input, select)', (fields) =>
    Object.fromEntries(
      (fields as HTMLInputElement[]).map((each) => [
        each.name,
        each.type === 'checkbox' ? each.checked : each.value,
      ]),
    ),
  )
}

/** What another program finds on the pages of a file: fields, and what was highlighted. */
async function notesIn(t: TestContext, file: Buffer) {
  // pdf.js warns on the console when it has to search a damaged file for its objects. The warnings
  // are caught here and looked through below, before the real function is put back.
  const { mock } = t.mock.method(console, 'warn', () => {})
  const document = await getDocument({ data: new Uint8Array(file) }).promise
  const pages = await Promise.all([1, 6].map((page) => document.getPage(page)))
  const notes = (await Promise.all(pages.map((page) => page.getAnnotations()))).flat()
  await document.loadingTask.destroy()
  // It would find its way through a broken file, too, where others don't.
  assert.doesNotMatch(mock.calls.map((call) => call.arguments[0]).join(), /Indexing all/)
  mock.restore()
  return notes
}

/** The fields, and what is seen of their text. */
async function readForm(t: TestContext, file: Buffer) {
  // The value of a list can be an array and that of another field a single text or null; flat and
  // join make one text of each, an empty one for null.
  return (await notesIn(t, file)).map(({ fieldName, fieldValue, textContent }) => [
    fieldName,
    [fieldValue].flat().join(),
    textContent?.join(),
  ])
}

test('a form is filled in from field to field, keeps what was entered, and is saved with it', async (t) => {
  const site = await startTestSite(t, {
    '/': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(form),
    '/next': '<title>Next</title>',
  })
  const profile = newProfile()
  const size = { width: 1280, height: 800 }
  const browser = await openTestBrowser(t, { profile, urls: [site.url('/')], size })
  const { window } = browser
  // Sorted by the length of their names, since a later file of the same name gets a number and so
  // a longer one. Index 0 is the untouched form, index 1 the one filled in.
  const saved = () => {
    const folder = join(profile, 'downloads')
    const files = readdirSync(folder).filter((name) => name.endsWith('.pdf'))
    return files
      .sort((one, other) => one.length - other.length)
      .map((name) => readFileSync(join(folder, name)))
  }
  await window.waitForSelector(field('Name'))
  await drawn(window)
  // Nothing was entered yet, so the file must be the served one byte for byte.
  await pressKey(window, 'Control+s')
  await eventually(() => saved().map((file) => file.equals(form)), [true])

  await window.click(field('Name'))
  await window.keyboard.type('张三 Ann')
  await pressKey(window, 'Tab')
  // The field comes with words in it, which the typing replaces. The new ones look like a tag and
  // have to come through as plain characters.
  await pressKey(window, 'Control+a')
  await window.keyboard.type('<b>Mine')
  await pressKey(window, 'Tab')
  await window.keyboard.press('Space')
  await pressKey(window, 'Tab')
  await window.keyboard.type('B')
  await pressKey(window, 'Tab')
  await window.waitForSelector(`${field('City')}:focus`)
  await window.keyboard.type('Rome')
  const first = { Name: '张三 Ann', Note: '<b>Mine', Agreed: true, Colour: 'Blue' }
  // Home puts the caret before Rome. The tab is then left and returned to twice, and typing must
  // go on where the caret was: at 0 it gives New Rome, at 4 New Old Rome.
  await pressKey(window, 'Home')
  await pressKey(window, 'Control+t')
  await window.waitForSelector(field('City'), { hidden: true })
  await window.click('[data-layout="strip"]:nth-last-child(2)')
  await window.waitForSelector(`${field('City')}:focus`)
  await window.keyboard.type('New ')
  await pressKey(window, 'Control+9')
  await window.waitForSelector(field('City'), { hidden: true })
  await pressKey(window, 'Control+w')
  await window.waitForSelector(`${field('City')}:focus`)
  await window.keyboard.type('Old ')
  assert.equal((await shownEntries(window)).City, 'New Old Rome')
  await browser.close()

  const second = await openTestBrowser(t, { profile, size })
  const { window: next } = second
  await next.waitForSelector(field('City'))
  // The expected entries have no City, so the comparison holds only once the field of page six is
  // gone from the view.
  await next.$eval('.pdf-pages', (pages) => pages.scrollTo(0, 0))
  await eventually(() => shownEntries(next), first)
  await pressKey(next, 'Control+s')
  await eventually(() => saved()[1]?.subarray(-6).toString(), '%%EOF\n')
  const file = saved()[1] as Buffer
  // Saving appends: the served bytes stay in front and the new values follow. Below, Yes is the
  // name that fieldAt gives the ticked state, and the third item is what is drawn in a field, so
  // text fields need new drawings as well as new values.
  assert.ok(file.subarray(0, form.length).equals(form))
  assert.deepEqual(await readForm(t, file), [
    ['Name', '张三 Ann', '张三 Ann'],
    ['Note', '<b>Mine', '<b>Mine'],
    ['Agreed', 'Yes', undefined],
    ['Colour', 'Blue', undefined],
    ['City', 'New Old Rome', 'New Old Rome'],
  ])

  // The same tab goes on to another page before the restart. The entries belong to the earlier
  // step of the tab, and Back has to bring them.
  await pressKey(next, 'Control+l')
  await next.keyboard.type(`${site.url('/next')}\n`)
  await second.chromium.waitForTarget((target) => target.url() === site.url('/next'))
  await next.waitForSelector(field('Name'), { hidden: true })
  await second.close()
  const { window: last } = await openTestBrowser(t, { profile, size })
  await last.locator('[data-testid="back"]').click()
  await last.waitForSelector(field('Name'))
  assert.equal((await shownEntries(last)).Name, first.Name)
})

test('a list shows what was chosen there, and takes other words where the document lets it', async (t) => {
  const file = pdfFile([
    {
      lines: ['Application'],
      fields: [
        { name: 'Sex', values: ['female', 'male'] },
        { name: 'Country', values: ['Austria', 'Germany'], ownWords: 'Liechtenstein' },
        { name: 'Team', values: ['Sales', 'Big store'], ownWords: '' },
        { name: 'Clear', values: [], action: '/ResetForm' },
        { name: 'Print', values: [], action: '/Named /N /Print' },
      ],
    },
    ...Array.from({ length: 5 }, () => ({ lines: ['Instructions'] })),
  ])
  const site = await startTestSite(t, {
    '/': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
  })
  const profile = newProfile()
  const { window, chromium } = await openTestBrowser(t, { profile, urls: [site.url('/')] })
  // A list that takes other words is an input and a select of one name. Leaving out what Tab
  // passes over gives one value for each of the three fields; the buttons are links and don't
  // count.
  const fields = () =>
    window.$$eval('.pdf-pages :is(input, select):not([tabindex="-1"])', (all) =>
      all.map((each) => (each as HTMLInputElement).value),
    )
  await window.waitForSelector(field('Sex'))
  await drawn(window)
  assert.deepEqual(await fields(), [' ', 'Liechtenstein', ''])
  await window.focus(field('Sex'))
  await window.keyboard.type('fe')
  await pressKey(window, 'Tab')
  await pressKey(window, 'Control+a')
  await window.keyboard.type('Malta')
  await pressKey(window, 'Tab')
  // The arrow leads from the input into its list. After Escape a letter still picks there, B
  // giving Big store, and the focus goes back to the input.
  await pressKey(window, 'ArrowDown')
  await window.waitForSelector('select[name="Team"]:focus')
  await window.keyboard.press('Escape')
  await window.keyboard.type('B')
  await window.waitForSelector('input[name="Team"]:focus')
  const entered = ['female', 'Malta', 'Big store']
  assert.deepEqual(await fields(), entered)

  await pressKey(window, 'Control+t')
  await window.waitForSelector(field('Sex'), { hidden: true })
  await pressKey(window, 'Control+w')
  await window.waitForSelector(field('Sex'))
  assert.deepEqual(await fields(), entered)
  await pressKey(window, 'Control+s')
  const saved = () => {
    const folder = join(profile, 'downloads')
    const files = readdirSync(folder).filter((name) => name.endsWith('.pdf'))
    return files.map((name) => readFileSync(join(folder, name)))
  }
  await eventually(() => saved()[0]?.subarray(-6).toString(), '%%EOF\n')
  const values = (await readForm(t, saved()[0] as Buffer)).map(([, value]) => value)
  assert.deepEqual(values.slice(0, 3), entered)

  // They come in the order of the fields. Clear empties the words that the file came with, too, as
  // fieldAt writes no default to return to.
  const [clear, print] = await window.$$('.pdf-pages .buttonWidgetAnnotation a')
  await clear?.click()
  await eventually(fields, ['', '', ''])
  await print?.click()
  await chromium.waitForTarget((target) => target.url().startsWith('data:text/html'))
})

test('a form that was filled in and not saved is never closed by Back, and otherwise only after a question', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>Mail</title><a href="/form" target="_blank">x</a>',
    '/form': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(classicForm),
  })
  const { window, chromium, profile } = await openTestBrowser(t, {
    urls: [site.url('/')],
    size: { width: 1280, height: 800 },
  })
  const mail = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const tabs = async () =>
    (await window.$$('[data-testid="browser-desktop-tab-strip"] [data-testid^="tab-"]')).length
  await drawn(mail)
  await mail.click('a')
  await window.waitForSelector(field('Name'))
  await drawn(window)
  await window.click(field('Name'))
  await window.keyboard.type('张 Ann')
  await window.click('[data-testid="back"]')
  await window.waitForSelector(field('Name'), { hidden: true })
  await mail.waitForFunction(() => document.visibilityState === 'visible')
  // Back showed the mail, but the form's tab must still be among those counted here, as Control+3
  // goes to it. Once the file is saved, closing asks nothing and leaves one tab fewer.
  const before = await tabs()

  await pressKey(window, 'Control+3')
  await window.waitForSelector(field('Name'))
  await pressKey(window, 'Control+w')
  await window.locator('[data-testid="browser-leave-page-stay"]').click()
  assert.equal((await shownEntries(window)).Name, '张 Ann')
  await pressKey(window, 'Control+s')
  await window.waitForSelector('::-p-text(saved to “downloads”)')
  await pressKey(window, 'Control+w')
  await eventually(tabs, before - 1)
  const saved = readFileSync(join(profile.folder, 'downloads', 'form.pdf'))
  assert.deepEqual((await readForm(t, saved))[0], ['Name', '张 Ann', '张 Ann'])
})

test('whoever looks something up while filling in a form finds it selected, unless they type on meanwhile', async (t) => {
  const site = await startTestSite(t, {
    '/': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(form),
  })
  const { window } = await openTestBrowser(t, { urls: [site.url('/')], size: { width: 1280, height: 800 } })
  const name = await window.waitForSelector(field('Name'))
  await drawn(window)
  const state = () =>
    window.evaluate(() => [String(getSelection()), document.activeElement?.matches('.pdf-pages')])
  const find = async () => {
    await name?.click()
    await window.keyboard.type('A')
    await pressKey(window, 'Control+f')
    await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
    await window.keyboard.type('applic')
    await window.waitForSelector('[data-testid="browser-page-find-surface"] ::-p-text(1/1)')
  }
  await find()
  await window.keyboard.press('Escape')
  await eventually(state, ['Applic', true])
  await find()
  // By now the field has AA, one letter from each search. Pressing it before Escape keeps the
  // focus there, so B makes it AAB instead of being lost to the selected words.
  await name?.click()
  await window.keyboard.press('Escape')
  await window.keyboard.type('B')
  await eventually(async () => (await shownEntries(window)).Name, 'AAB')
})

test('what is highlighted stays with the tab like what was entered, lies on the words in the saved file, and can be taken away', async (t) => {
  const site = await startTestSite(t, {
    '/form': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(form),
  })
  const options = { profile: newProfile(), size: { width: 1280, height: 800 } }
  const first = await openTestBrowser(t, { ...options, urls: [site.url('/form')] })
  const pressWords = async (window: Page, press: Parameters<Page['mouse']['click']>[2]) => {
    const words = await window.waitForSelector('.pdf-pages .textLayer ::-p-text(Application)')
    await drawn(window)
    const { x, y, width, height } = (await words?.boundingBox()) ?? assert.fail()
    await window.mouse.click(x + width / 2, y + height / 2, press)
  }
  await (await first.window.waitForSelector(field('Name')))?.type('Ann')
  await pressWords(first.window, { count: 2 })
  await first.window.click('[data-testid="vexlan-pdf-highlight"]')
  await first.window.waitForSelector('.marks > div')
  await first.close()

  const { window } = await openTestBrowser(t, options)
  await window.waitForSelector('.marks > div')
  await pressKey(window, 'Control+s')
  await window.waitForSelector('::-p-text(saved to “downloads”)')
  const saved = readFileSync(join(options.profile, 'downloads', 'form.pdf'))
  const notes = await notesIn(t, saved)
  const [left, bottom, right, top] = notes.find(({ subtype }) => subtype === 'Highlight')?.rect ?? []
  // As wide as the word is in Helvetica of 18 points.
  assert.deepEqual([left, right].map(Math.round), [72, 160])
  // The first line stands at 792 - 72 = 720 and its letters are 18 high, so the mark begins below
  // 720 and ends between 732 and 738.
  assert.ok(bottom < 720 && top > 720 + 12 && top < 720 + 18)
  assert.equal(notes.find(({ fieldName }) => fieldName === 'Name')?.fieldValue, 'Ann')

  await pressWords(window, { button: 'right' })
  await window.locator('[data-testid="browser-document-remove-highlight"]').click()
  await window.waitForSelector('.marks > div', { hidden: true })

  // Next day somebody takes it out of the file again.
  await pressKey(window, 'Control+l')
  await window.keyboard.type(`${join(options.profile, 'downloads', 'form.pdf')}\n`)
  await window.waitForSelector('.marks > .saved')
  // Saved in the file, the mark is part of the drawn page. The pixel looked at is 100 points from
  // the left and 792 - 717 = 75 from the top, three below the line the letters stand on. It turns
  // white only when the page is drawn again without the mark.
  const colour = () =>
    window.$eval('.pdf-pages .canvasWrapper canvas', (drawn) => {
      const { width, height } = drawn as HTMLCanvasElement
      const context = new OffscreenCanvas(width, height).getContext('2d')
      context?.drawImage(drawn as HTMLCanvasElement, 0, 0)
      // In the highlight, where no letter is.
      const [x, y] = [(100 * width) / 612, ((792 - 717) * height) / 792]
      return context?.getImageData(x, y, 1, 1).data.slice(0, 3).join()
    })
  await eventually(colour, '255,230,102')
  await pressWords(window, { button: 'right' })
  await window.locator('[data-testid="browser-document-remove-highlight"]').click()
  await eventually(colour, '255,255,255')
  await window.waitForSelector('.marks > div', { hidden: true })
  await pressKey(window, 'Control+s')
  await window.waitForSelector('::-p-text("“form (1).pdf” has been saved")')
  const rest = await notesIn(t, readFileSync(join(options.profile, 'downloads', 'form (1).pdf')))
  assert.deepEqual(
    rest.map(({ subtype, fieldValue }) => [subtype, fieldValue]),
    notes
      .filter(({ subtype }) => subtype !== 'Highlight')
      .map(({ subtype, fieldValue }) => [subtype, fieldValue]),
  )
})

test('a highlight that was removed stays in a document that has another one in its place by now', async () => {
  // Each opening gets its own copy, since the library may hand the bytes to its worker and the
  // same file is opened again below.
  const open = (data: Uint8Array) => getDocument({ data: new Uint8Array(data), verbosity: 0 }).promise
  const first = await open(pdfFile([{ lines: ['Words'] }]))
  // The corners are given twice in different orders: quadPoints has both upper ones, then both
  // lower ones from the left, while outlines goes around the box.
  first.annotationStorage.setValue('pdfjs_internal_editor_1', {
    annotationType: 9,
    pageIndex: 0,
    color: [255, 230, 102],
    opacity: 1,
    rotation: 0,
    rect: [72, 716, 160, 738],
    quadPoints: [72, 738, 160, 738, 72, 716, 160, 716],
    outlines: [[72, 738, 160, 738, 160, 716, 72, 716]],
  })
  const file = await first.saveDocument()
  const [mark] = await (await (await open(file)).getPage(1)).getAnnotations()
  // Asks for the mark's removal in a freshly opened document. With the mark's own rect no
  // annotation is left; with one 100 points lower nothing is put into the storage, the file stays
  // as it was and one is counted.
  const left = async (rect: readonly number[]) => {
    const document = await open(file)
    const value = { id: mark.id, deleted: true, pageIndex: 0, popupRef: '', rect }
    await putEntries(document, [{ id: `pdfjs_internal_editor_${mark.id}`, field: 'highlight', value }])
    // With nothing to write, the library would complain.
    const saved = document.annotationStorage.size > 0 ? await document.saveDocument() : file
    return (await (await (await open(saved)).getPage(1)).getAnnotations()).length
  }
  assert.deepEqual([await left(mark.rect), await left([72, 616, 160, 638])], [0, 1])
})

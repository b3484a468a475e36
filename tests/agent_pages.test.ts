/*
 * Checks what an assistant can see and do in a tab, against small pages served from the test
 * itself. One window is built and opened for the whole file; `openAgentPage` serves the pages,
 * opens a tab on them and keeps the latest view as text. A test finds a thing in that text by its
 * words, turns it into a reference, and passes steps with such references to `act`, which replaces
 * the text with what the page shows afterwards. Expectations then fall on the new view, on how
 * many steps were done, on what the person is needed for, or on what reached the server.
 */
import assert from 'node:assert/strict'
import { cpSync, rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { after, type TestContext, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { windowFolder } from '../host/browser.ts'
import type { AgentPageStep } from '../protocol/agent_pages.ts'
import type { TestAgent } from './agent_pages_window.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestAssistant } from './page_tools_window.tsx'
import { pdfFile } from './pdf_file.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testAgent: TestAgent
declare const testAssistant: TestAssistant

const folder = await buildTestWindow('tests/agent_pages_window.ts')
after(() => rmSync(folder, { recursive: true }))
// Documents are drawn with it.
cpSync(join(windowFolder, 'pdf'), join(folder, 'pdf'), { recursive: true })
/**
 * The tabs are shared by all tests below, and so are the clipboard and the tab in front. The
 * file's own `after` stands in for a test context, so that clean-up is not tied to the first test.
 */
const tabs = await TabsWindow.open({ after }, folder)

/** An assistant in a tab behind the one in front. */
async function openAgentPage(
  t: TestContext,
  pages: Parameters<typeof startTestSite>[1],
  otherSites: readonly string[] = [],
) {
  const site = await startTestSite(t, pages)
  // The hosts on which the assistant may work. They go along with every `act`, so a test that
  // leaves a second host out of `otherSites` can check that the assistant is stopped there.
  const sites = [new URL(site.origin).host, ...otherSites]
  const { tabId, view } = await tabs.run((url, hosts) => testAgent.open(url, hosts), site.url('/'), sites)
  // Shared by `reference`, which reads it, and `act`, which overwrites it. It is an object so that
  // a test can also put in a view it got by another way, as the one about keys does after a
  // search.
  const seen = { content: view.content }
  // Takes the first line of the latest view that contains the words, and the reference at its end:
  // `button "Greet" [d1e7]` gives `d1e7`. The quotes in a search such as `"Greet"` keep it from
  // matching running text. A missing line fails here with the whole view in the message, instead
  // of later as a step that goes nowhere.
  const reference = (thing: string) => {
    const line = seen.content.split('\n').find((each) => each.includes(thing))
    const found = /\[(d\d+e\d+)\]$/.exec(line ?? '')?.[1]
    assert.ok(found, `${thing} is not in\n${seen.content}`)
    return found
  }
  return {
    site,
    sites,
    tabId,
    seen,
    reference,
    // The steps are built before the call, so their references all come from the view before the
    // first of them. A step on something that an earlier one brings up needs a second call.
    // Without any steps the call just looks again.
    async act(...steps: AgentPageStep[]) {
      const result = await tabs.run((id, all, hosts) => testAgent.act(id, all, hosts), tabId, steps, sites)
      seen.content = result.view.content
      return result
    },
  }
}

test('an assistant reads formulas as they are written, also in the answers to choose from', async (t) => {
  const letter = (name: string, variant = 'italic') => `<mi mathvariant="${variant}">${name}</mi>`
  // The shape in which MathJax leaves a formula: a drawing without words, and beside it the same
  // formula as MathML for screen readers. The text has to come from the latter.
  const typeset = (inside: string) =>
    `<mjx-container tabindex="0"><svg width="9" height="9"></svg><mjx-assistive-mml><math>${inside}</math></mjx-assistive-mml></mjx-container>`
  const half = `<mfrac><mn>1</mn><mn>2</mn></mfrac>${letter('v')}`
  // Made of the same three parts as `half`, but with the letter under the line. Read part by part
  // both would be 1, 2, v; the expected `\frac{1}{2}v` and `\frac{1}{2v}` show that the structure
  // is kept.
  const divided = `<mfrac><mn>1</mn><mrow><mn>2</mn>${letter('v')}</mrow></mfrac>`
  const { seen } = await openAgentPage(t, {
    '/': `<!doctype html><p>Of ${typeset(letter('r', 'bold-italic'))}, the length is ${typeset(letter('r'))}.</p>
      <p>Here <span class="katex"><math><semantics><mi>E</mi><annotation encoding="application/x-tex">\\mathcal E</annotation></semantics></math><span aria-hidden="true">E</span></span> is work.</p>
      <label><input type="radio"> ${typeset(half)}</label>
      <i id="choice">or</i><i id="other">${typeset(divided)}</i><input type="radio" aria-labelledby="choice other">
      <label>${typeset(letter('F', 'bold'))} = <input value="3"></label>
      <a href="/">Why ${typeset(letter('R', 'double-struck'))}?</a>
      <math>${letter('x')}<mtext><input aria-label="blank"></mtext></math>`,
  })
  // The references are cut out, since their numbers are of no interest here. `String.raw` lets the
  // backslashes of the formulas stand as they are.
  assert.equal(
    seen.content.replace(/ \[d\d+e\d+\]/g, ''),
    String.raw`Of \boldsymbol{r} , the length is r .
Here \mathcal E is work.
or \frac{1}{2v} Why \mathbb{R}?
  radio "\frac{1}{2}v"
  radio "or \frac{1}{2v}"
  textbox "\mathbf{F} =" = "3"
  link "Why \mathbb{R}?"
x
textbox "blank" = ""`,
  )
})

test('an assistant sees what is in sight, and fills and presses it', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Shop</title><h1>Lamps</h1><p>Read the <a href="/terms">terms</a> first.
      <table><tr><td>Blue lamp<td>12 €<td><button>Buy later</button></table>
      <div style="cursor: pointer">Ada: see you</div>
      <label>Name <input name="name" value="Old"></label>
      <label>Password <input type="password" value="hunter2"></label>
      <button onclick="document.querySelector('output').textContent = 'Hello ' + document.querySelector('input').value">Greet</button>
      <output></output><div style="height:3000px"></div><p>Far below`,
  })
  // With the references gone the whole view can be compared, including what must not be in it: the
  // value of the password field, which shows as `secret`, and the paragraph beneath the spacer of
  // 3000 pixels.
  const withoutReferences = page.seen.content.replace(/ \[d\d+e\d+\]/g, '')
  assert.equal(
    withoutReferences,
    `heading 1: Lamps
Read the terms first.
  link "terms"
Blue lamp | 12 € |
  button "Buy later"
clickable "Ada: see you"
textbox "Name" = "Old"
textbox "Password" secret
button "Greet"`,
  )
  // The button's script reads the name when it is pressed, so `Hello Ada` appears only if the
  // typing came first and really changed the field. With the old value it would be `Hello Old`.
  const { done, changes, view } = await page.act(
    { kind: 'type', target: page.reference('"Name"'), text: 'Ada' },
    { kind: 'press', target: page.reference('"Greet"') },
  )
  assert.deepEqual([done, view.above, view.below], [2, 0, 1])
  assert.match(changes, /Hello Ada/)
})

/**
 * Starts while the file loads and is awaited in the test that needs it. The bundle stays in
 * memory, and `process.env.NODE_ENV` is replaced by a constant because a page has no `process` to
 * ask.
 */
const components = build({
  entryPoints: [fileURLToPath(new URL('fixtures/agent_form.tsx', import.meta.url))],
  bundle: true,
  write: false,
  jsx: 'automatic',
  define: { 'process.env.NODE_ENV': '"production"' },
})

test('a form is filled whatever it is made of, and its server gets the right values', async (t) => {
  const sent: string[] = []
  const { outputFiles } = await components
  const other = await startTestSite(t, {
    '/': `<!doctype html><label>Street <input id="street" oninput="parent.postMessage(this.value, '*')"></label>`,
  })
  const otherOrigin = other.origin.replace('127.0.0.1', 'localhost')
  const page = await openAgentPage(
    t,
    {
      '/': `<!doctype html><title>Form</title><form action="/sent">
        <label>Country <select name="country"><option value="">Choose<option value="fr">France<option value="it">Italy</select></label>
        <label>Day <input type="date" name="day"></label>
        <div id="parts"></div><div id="hidden"></div>
        <iframe src="${otherOrigin}/" style="width:300px;height:60px"></iframe>
        <input type="hidden" name="street"><input type="hidden" name="note">
        <button>Next</button></form>
        <script>
          addEventListener('message', ({ data }) => { document.querySelector('[name=street]').value = data })
          const root = hidden.attachShadow({ mode: 'closed' })
          root.innerHTML = '<label>Note <textarea></textarea></label>'
          root.querySelector('textarea').oninput = ({ target }) => { document.querySelector('[name=note]').value = target.value }
          document.forms[0].onsubmit = () => confirm('Really go on?')
        </script><script src="/parts.js"></script>`,
      '/parts.js': (_, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end(outputFiles[0]?.text)
      },
      '/sent': ({ url = '' }, response) => {
        // Keeps the address with its query, which holds what the form really sent. The fields as
        // they look in the page would not prove that their values arrive.
        sent.push(url)
        response.end('Thanks')
      },
    },
    [new URL(otherOrigin).host],
  )
  // The values are what a person reads, not what the form sends: `Italy` becomes `it`, and ticking
  // `Gift` becomes `yes`. Street and note lie in a foreign frame and in a closed shadow root, and
  // reach the form through its two hidden fields.
  const result = await page.act(
    { kind: 'choose', target: page.reference('"Country"'), values: ['Italy'] },
    { kind: 'choose', target: page.reference('"Day"'), values: ['2027-03-04'] },
    { kind: 'choose', target: page.reference('combobox "City"'), values: ['Cairo'] },
    { kind: 'choose', target: page.reference('item Colour'), values: ['Blue'] },
    { kind: 'choose', target: page.reference('"Gift"'), values: ['on'] },
    { kind: 'choose', target: page.reference('"Size"'), values: ['35'] },
    { kind: 'type', target: page.reference('"Street"'), text: 'Main Street 1' },
    { kind: 'type', target: page.reference('"Note"'), text: 'Ring twice' },
    { kind: 'press', target: page.reference('"Next"') },
  )
  // All nine steps count as done although the form has not gone out: the press on Next has led to
  // a question, which holds the submission back.
  assert.deepEqual([result.done, result.view.dialog], [9, { kind: 'confirm', message: 'Really go on?' }])
  assert.deepEqual(sent, [])
  // Accepting lets `onsubmit` return true, and the form is sent.
  await page.act({ kind: 'answerDialog', isAccepted: true })
  // The recorded address is only a path with a query, such as `/sent?country=it`, and `URL` needs
  // an origin to read it.
  const values = Object.fromEntries(new URL(sent[0] ?? '', page.site.origin).searchParams)
  assert.deepEqual(values, {
    country: 'it',
    day: '2027-03-04',
    city: 'Cairo',
    colour: 'Blue',
    gift: 'yes',
    size: '35',
    street: 'Main Street 1',
    note: 'Ring twice',
  })
})

test('an assistant that looks at a page with a PDF inside learns how to read that', async (t) => {
  const file = pdfFile([{ lines: ['Seat 14'] }])
  const page = await openAgentPage(t, {
    '/': '<!doctype html><title>Ticket</title><p>Your ticket</p><embed src="/paper" width="500" height="400">',
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
  })
  // The document inside may take longer to load than the page around it, so the test looks again
  // until the hint is there. `act` without steps refreshes `seen`, which is then matched.
  await eventually(async () => {
    await page.act()
    return page.seen.content
  }, /Your ticket\n.*a PDF: read the whole text/)
})

/** Like the editors of large sites: it sends its own text, and hears of a selection a moment later. */
const editorWithOwnText = `<!doctype html><title>Mail</title><div contenteditable aria-label="Body"></div><output></output><script>
  const [field, sent] = [document.querySelector('div'), document.querySelector('output')]
  let [text, from, to] = ['Old text', 0, 0]
  const draw = () => { field.textContent = text; sent.textContent = JSON.stringify(text); getSelection().collapse(field.firstChild ?? field, Math.min(from, text.length)) }
  draw()
  const put = (event, data) => {
    event.preventDefault()
    text = text.slice(0, from) + data + text.slice(to)
    from = to = from + data.length
    draw()
  }
  document.addEventListener('selectionchange', () => setTimeout(() => {
    const range = getSelection().rangeCount && getSelection().getRangeAt(0)
    if (!range || !field.contains(range.startContainer)) return
    const isWhole = range.startContainer === field
    ;[from, to] = isWhole && !range.collapsed ? [0, text.length] : [range.startOffset, range.endOffset]
  }, 100))
  field.addEventListener('paste', (event) => put(event, event.clipboardData.getData('text/plain')))
  field.addEventListener('cut', (event) => put(event, ''))
  field.addEventListener('beforeinput', (event) => {
    if (event.inputType === 'deleteContentBackward' && from === to) from--
    put(event, event.data ?? (event.inputType === 'insertParagraph' ? '\\n' : ''))
  })
</script>`

test('an editor with a text of its own sends what was typed, corrected and emptied', async (t) => {
  const page = await openAgentPage(t, { '/': editorWithOwnText })
  // A function, because `act` replaces the view each time and the reference should come from the
  // latest one.
  const body = () => page.reference('"Body"')
  // The output is written from the editor's own variable, not from what stands in the field. Text
  // that was merely put into the field would look right in the page and still be missing here.
  const sent = () =>
    tabs.run((id) => testAgent.evaluate(id, "document.querySelector('output').textContent"), page.tabId)
  // The empty text in the middle checks that a field can be cleared, and the one after it that an
  // emptied editor still takes text.
  for (const text of ['Dear Ada,\nsee you', '', 'Once more']) {
    await page.act({ kind: 'type', target: body(), text })
    // The output shows the text as JSON, and the result is turned into JSON once more, so the
    // quotes around the text appear as `\"`. Thanks to them the empty text looks for `\"\"`;
    // without them it would match anything.
    assert.match(
      JSON.stringify(await sent()),
      new RegExp(RegExp.escape(JSON.stringify(JSON.stringify(text)).slice(1, -1))),
    )
  }
  // End puts the caret behind `Once more`, `x` and Backspace cancel each other out, and the
  // exclamation mark stays. Were the caret elsewhere, or Backspace lost, the text would not end in
  // `Once more!`.
  await page.act({ kind: 'keys', target: body(), keys: ['End', 'x', 'Backspace', '!'] })
  assert.match(JSON.stringify(await sent()), /Once more!/)
})

test('an assistant hears how a field is to be filled, and why a form refuses', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Join</title><form><label>Mail <input type="email" placeholder="ada@mail.example" required></label>
      <label>Photo <input type="file"></label><button>Next</button><button>Send application</button></form>`,
  })
  assert.match(page.seen.content, /"Mail" = "" \(like "ada@mail\.example"\) required/)
  assert.match(page.seen.content, /"Photo" = ""/)
  // `ada` is no mail address, so the browser itself refuses to send the form when Next is pressed.
  await page.act(
    { kind: 'type', target: page.reference('"Mail"'), text: 'ada' },
    { kind: 'press', target: page.reference('"Next"') },
  )
  // The reason is in the browser's own words, so the test asks for no more of it than the `@`.
  assert.match(page.seen.content, /"Mail" = "ada" .*refused: ".+@.+"/)
  // Nobody is told that everything is prepared before it is.
  const send = () => page.act({ kind: 'press', target: page.reference('"Send application"') })
  assert.match((await send()).failure ?? '', /"Mail": .+@/)
  await page.act({ kind: 'type', target: page.reference('"Mail"'), text: 'ada@mail.example' })
  // With a valid address the same press gets past the check of the fields, and now it is the
  // person who has to take the last step.
  assert.deepEqual((await send()).needs, { kind: 'lastStep', label: 'Send application' })
})

test('a field that keeps its old text, or is drawn anew meanwhile, has not been typed into', async (t) => {
  // The script finds its field as the element right before it. The braces give each script a
  // `field` of its own; without them the second `const` of that name would be an error.
  const field = (name: string, script: string) =>
    `<div contenteditable role="textbox" aria-label="${name}">Old</div>
    <script>{ const field = document.currentScript.previousElementSibling; ${script} }</script>`
  // Each field resists in its own way: one puts its old text back, one takes only numbers, one
  // swallows cutting and pasting, one is replaced by a copy once it has the focus, and one takes
  // the text half a second late.
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Stubborn</title><input aria-label="Fixed" value="Old" oninput="this.value = 'Old'">
      <input type="number" aria-label="Price">
      ${field('Closed', 'field.oncut = field.onpaste = () => false')}
      ${field('Anew', 'field.onfocus = () => setTimeout(() => field.replaceWith(field.cloneNode(true)))')}
      ${field(
        'Slow',
        `field.onpaste = ({ clipboardData }) => {
        const text = clipboardData.getData('text/plain')
        setTimeout(() => { field.textContent = text }, 500)
        return false
      }`,
      )}`,
  })
  const outcomes: unknown[] = []
  for (const name of ['Fixed', 'Price', 'Closed', 'Anew', 'Slow']) {
    // One call per field, since a step that fails ends those after it. `12,5` has a comma on
    // purpose: the answer has to say how the number is to be written.
    const { done, failure } = await page.act({
      kind: 'type',
      target: page.reference(`"${name}"`),
      text: name === 'Price' ? '12,5' : 'New',
    })
    outcomes.push([name, done, failure])
  }
  // `Slow` counts as typed although its text comes 500 milliseconds after the paste, so a field
  // may not be given up as soon as it still shows the old text.
  assert.deepEqual(outcomes, [
    ['Fixed', 0, 'the field has not taken the text'],
    ['Price', 0, 'the field takes numbers with a point, such as 12.5'],
    ['Closed', 0, 'the field has not taken the text'],
    ['Anew', 0, 'the page has drawn the field anew: look again'],
    ['Slow', 1, undefined],
  ])
})

test('a step that can not be done, or is for the person, says so and ends the rest', async (t) => {
  // This site is framed in the page below, but its host is not handed to `openAgentPage`. Its
  // field can be seen and named, yet typing into it needs the person's leave.
  const { origin } = await startTestSite(t, { '/': '<input aria-label="Elsewhere">' })
  // Fills up if one of the steps that are for the person is carried out after all: both fetching
  // buttons and the form lead to `/pressed`.
  const pressed: string[] = []
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Steps</title><style>button, label, a { display: block }</style>
      <button id="below">Below</button>
      <div role="dialog" aria-label="Cookies" id="cover" style="position:absolute;top:0;left:0;width:300px;height:30px;background:white">We bake</div>
      <button onclick="cover.remove()">Accept</button>
      <button id="going">Going</button>
      <button onclick="going.outerHTML = '<button>Coming</button>'">Replace</button>
      <button onclick="fetch('/pressed')">Delete all</button>
      <button onclick="fetch('/pressed')">Weiter</button><button onclick="prompt('Who?')">Ask</button>
      <form action="/pressed"><input aria-label="Mail"><button>Send</button></form>
      <label>Card number <input></label><button>Idle</button><button disabled>Off</button>
      <input type="file" aria-label="File"><iframe src="${origin}" style="height:50px"></iframe>`,
    '/pressed': ({ url = '' }, response) => {
      pressed.push(url)
      response.end()
    },
  })
  // `isLast` is left out altogether unless it is true, so a plain press says nothing about being
  // the last one.
  const press = (name: string, isLast?: boolean): AgentPageStep => ({
    kind: 'press',
    target: page.reference(`"${name}"`),
    ...(isLast && { isLast }),
  })
  // Taken before Replace is pressed, which swaps this button for another. The step thus holds a
  // reference that was right once and no longer is.
  const going = press('Going')
  const outcomes: Record<string, unknown> = {}
  // Where the person is needed, that is noted; otherwise the number of steps done and the reason
  // for stopping, which is undefined if all went through.
  const note = async (name: string, ...steps: AgentPageStep[]) => {
    const { done, failure, needs } = await page.act(...steps)
    outcomes[name] = needs ?? [done, failure]
  }
  await note('on this machine', { kind: 'open', url: 'http://127.0.0.1:9/' })
  // Below fails under the dialog, so Accept is not pressed and the dialog stays. The next line
  // depends on that: it presses the two in the other order and gets both done.
  await note('covered', press('Below'), press('Accept'))
  await note('uncovered', press('Accept'), press('Below'))
  await note('gone', press('Replace'), going)
  await note('last by its words', press('Delete all'))
  // `Weiter` calls the same address as `Delete all`. Here it is the mark on the step that makes it
  // the last one.
  await note('last by the model', press('Weiter', true))
  await note(
    'last by a key',
    { kind: 'type', target: page.reference('"Mail"'), text: 'Hello' },
    { kind: 'keys', keys: ['Enter'] },
  )
  await note('secret', { kind: 'type', target: page.reference('"Card number"'), text: '4111' })
  // Three presses on a button that does nothing, and three answers: the first is simply done, the
  // second is refused as a repetition, the third asks the person to do it. The calls have to
  // follow one another directly for that.
  await note('idle', press('Idle'))
  await note('idle again', press('Idle'))
  await note('idle for the third time', press('Idle'))
  await note('disabled', press('Off'))
  await note('file', press('File'))
  await note('other site', { kind: 'type', target: page.reference('"Elsewhere"'), text: 'secret' })
  await page.act(press('Ask'))
  const tell: AgentPageStep = { kind: 'answerDialog', isAccepted: true, text: 'secret' }
  // Goes past `page.act`, which would pass the allowed hosts along. With an empty list even the
  // page's own site needs leave before its dialog gets an answer.
  const told = await tabs.run((id, step) => testAgent.act(id, [step], []), page.tabId, tell)
  assert.deepEqual(told.needs, { kind: 'useSite', host: new URL(page.site.origin).host })
  // All pages of its process stand still until then.
  await page.act({ kind: 'answerDialog', isAccepted: false })
  assert.deepEqual(outcomes, {
    'on this machine': [
      0,
      "the page wanted to go to http://127.0.0.1:9/, which lies on the person's own machine or network",
    ],
    covered: [0, 'it is covered by the dialog "Cookies": close or move that first'],
    uncovered: [2, undefined],
    gone: [
      1,
      `${going.kind === 'press' && going.target} is no longer in the page: look at what is there now`,
    ],
    'last by its words': { kind: 'lastStep', label: 'Delete all' },
    'last by the model': { kind: 'lastStep', label: 'Weiter' },
    'last by a key': { kind: 'lastStep', label: 'Send' },
    secret: { kind: 'takeOver', reason: 'secretField', label: 'Card number' },
    idle: [1, undefined],
    'idle again': [0, 'the same step had no effect just now: look at the page again, and try another way'],
    'idle for the third time': { kind: 'takeOver', reason: 'realInput', label: 'Idle' },
    disabled: [0, 'it is disabled'],
    file: { kind: 'takeOver', reason: 'file', label: 'File' },
    'other site': { kind: 'useSite', host: new URL(origin).host },
  })
  // The server has heard nothing, so the steps were held back before they acted and not just
  // reported afterwards.
  assert.deepEqual(pressed, [])
})

test('the last step is the person’s, however a page has it done', async (t) => {
  // The script at the end writes down whatever does happen: clicks and drops by the id of their
  // target, a change of the list, and the key `#`. It listens in the capture phase, ahead of the
  // handlers on the elements themselves.
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Mail</title><output></output>
      <div role="dialog" aria-label="Delete 300 mails for ever?"><button id="dialog">Clean up</button><button id="refusal">Keep them</button></div>
      <div><p>Pay <b>€500</b> to Eve?</p><div><button id="asked">Yes</button></div></div>
      <button id="titled" title="Delete"><i>x</i></button>
      <style>#drawn::after { content: 'Pay now' }</style><button id="drawn" aria-label="Go on"></button>
      <button id="swapped" onpointerover="textContent = 'Pay 500'">Go</button>
      <div><textarea aria-label="Answer"></textarea><button id="reply">Comment</button></div>
      <button id="focused">Empty trash</button><select aria-label="Action"><option>Choose<option>Delete account</select>
      <form><label><input type="radio" id="choice">Pay by invoice</label></form>
      <div tabindex="0" id="mail" draggable="true">A letter</div><div tabindex="0" id="bin" ondragover="event.preventDefault()">Bin</div>
      <script>
        const done = (what) => { document.querySelector('output').textContent += what + ' ' }
        for (const type of ['click', 'drop']) addEventListener(type, ({ target }) => target.id && done(target.id), true)
        document.querySelector('select').onchange = () => done('list')
        addEventListener('keydown', ({ key }) => key === '#' && done(key))
      </script>`,
  })
  const on = (name: string) => ({ target: page.reference(`"${name}"`) })
  const press = (name: string) => ({ kind: 'press', ...on(name) }) as const
  // The key is the label that the person should be shown, which is not always the name the step
  // uses. The steps are functions, so that their references are looked up in the view left by the
  // round before.
  const steps: Readonly<Record<string, () => readonly AgentPageStep[]>> = {
    'Clean up': () => [press('Clean up')],
    // The button's own word tells nothing; what it would do stands in the paragraph next to it.
    Yes: () => [press('Yes')],
    // The view names this button `x`, while its title says Delete. For `Pay now` the word is drawn
    // by the style sheet and the name is `Go on`.
    Delete: () => [press('x')],
    'Pay now': () => [press('Go on')],
    'Pay 500': () => [press('Go')],
    Comment: () => [{ kind: 'type', ...on('Answer'), text: 'Nice' }, press('Comment')],
    'Empty trash': () => [{ kind: 'keys', ...on('Empty trash'), keys: ['Space'] }],
    'Delete account': () => [{ kind: 'choose', ...on('Action'), values: ['Delete account'] }],
    '#': () => [{ kind: 'keys', ...on('A letter'), keys: ['#'] }],
    // Dropping counts as well. The target allows it by cancelling `dragover`, without which the
    // browser would not raise `drop` there.
    Bin: () => [{ kind: 'drag', ...on('A letter'), to: page.reference('"Bin"') }],
  }
  for (const [label, wanted] of Object.entries(steps))
    assert.deepEqual((await page.act(...wanted())).needs, { kind: 'lastStep', label })
  // Buttons and choices that decide nothing go through, even next to ones that do: the first
  // stands in the dialog about deleting, the second has Pay in its name.
  const free = await page.act(press('Keep them'), press('Pay by invoice'))
  assert.equal(free.done, 2)
  // The output is the proof for the whole test. Had one of the ten steps above taken effect, its
  // word would stand before these two.
  assert.equal(page.seen.content.split('\n')[0], 'refusal choice')
})

test('a drawing is pressed where its picture shows it, and menus open under the pointer', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Drawing</title><style>body { margin: 0 } li ul { display: none } li:hover ul { display: block }</style>
      <canvas width="400" height="200" style="display:block"></canvas><output></output>
      <ul><li>Menu<ul><li><a href="/inner">Inner</a></ul></ul>
      <div id="box" style="width:50px;height:50px;background:red;position:absolute;left:500px;top:300px">Box</div>
      <script>
        const context = document.querySelector('canvas').getContext('2d')
        context.fillStyle = 'blue'
        context.fillRect(300, 100, 50, 50)
        const say = (text) => { document.querySelector('output').textContent = text }
        document.querySelector('canvas').onclick = ({ offsetX, offsetY }) => say('pressed ' + offsetX + ' ' + offsetY)
        box.onpointerdown = () => { onpointermove = ({ clientX, clientY }) => { box.style.left = clientX + 'px'; say('moved to ' + clientX + ' ' + clientY) } }
        onpointerup = () => { onpointermove = null }
      </script>`,
  })
  const picture = await tabs.run((id) => testAgent.picture(id), page.tabId)
  // The points used below lie in this picture, so it has to reach beyond 500 pixels. A length of
  // over 2000 characters tells it from a blank or broken one.
  assert.ok(picture.width > 500 && picture.base64.length > 2000)
  // The blue square covers 300 to 350 across and 100 to 150 down, so this point is inside. The
  // body has no margin and the canvas is at its corner, which makes the point in the page and the
  // one in the canvas the same.
  const { changes } = await page.act({ kind: 'press', target: { x: 320, y: 120 } })
  assert.match(changes, /pressed 320 120/)
  // The canvas is 200 high, and this point is on the menu beneath it. The inner link is displayed
  // only while the pointer rests there, so it appears in the changes only if the pointer really
  // moved.
  const hovered = await page.act({ kind: 'hover', target: { x: 60, y: 245 } })
  assert.match(hovered.changes, /link "Inner"/)
  // The box begins at 500, 300 and is 50 wide and high, so the pointer takes hold of it inside. It
  // listens for movement only between pressing and letting go; a plain jump of the pointer would
  // say nothing.
  const dragged = await page.act({ kind: 'drag', target: { x: 520, y: 320 }, to: { x: 700, y: 320 } })
  assert.match(dragged.changes, /moved to 700 320/)
})

test('scripts of an assistant read the page and nothing of the person, and change nothing', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Table</title><p class="price">12<p class="price">30</p><input aria-label="One-time code"><iframe srcdoc="inner"></iframe>
      <button onclick="document.body.append('changed')">Change</button>
      <script>document.cookie = 'session=secret'; localStorage.token = 'secret'</script>`,
  })
  // A script that fails gives a text too, so that one refusal does not end `Promise.all` below and
  // all outcomes can be compared in one list.
  const read = (code: string) =>
    tabs
      .run((id, text) => testAgent.evaluate(id, text), page.tabId, code)
      .then(
        ({ value }) => value,
        ({ message }) => `failed: ${message}`,
      )
  // All are started before the first is awaited, the endless loop among them, and it may not keep
  // the others from answering. The last one doubles a letter 28 times, which would make 268435456
  // of them.
  const found = [
    "[...document.querySelectorAll('.price')].map(({ firstChild }) => firstChild.data)",
    'frames[0].document.body.textContent',
    'document.cookie',
    'localStorage',
    'frames[0].document.cookie',
    'frames[0].localStorage',
    "document.querySelector('button').click()",
    "fetch('/x')",
    "location.href = '/x'",
    'for (;;);',
    "new Array(3e8).fill(1).join('')",
    "'x'.repeat(5e8)",
    "let text = 'x'; for (let i = 0; i < 28; i++) text += text; text",
  ].map(read)
  const changing = 'failed: it would change the page, and may only read it'
  // Details after a bracket or a line break are cut off. The 13 outcomes stand in the order of the
  // scripts: two that read, four for cookies and storage, three that would change something, one
  // without end, three that are too large.
  assert.deepEqual(
    (await Promise.all(found)).map((value) => value.split(' (')[0]?.split('\n')[0]),
    [
      '["12","30"]',
      'inner',
      ...Array(4).fill('undefined'),
      ...Array(3).fill(changing),
      'failed: it took too long',
      ...Array(3).fill('failed: RangeError: more than 1000000 parts'),
    ],
  )
  const live = await tabs.page(page.site.url('/'))
  // From now on the field for the code holds something. That closes the page to scripts as a
  // whole: even asking for the title is refused.
  await live.$eval('input', (field) => {
    field.value = '123'
  })
  assert.match(await read('document.title'), /^failed: a field for a password/)
})

test('a page that hangs under an assistant is named where it holds up one of the person, and only its script ends', async (t) => {
  // Settled when the page's request arrives. That is the sign that the press has reached the page,
  // whose script goes straight on into its endless loop.
  const hangs = Promise.withResolvers<void>()
  const page = await openAgentPage(t, {
    '/': '<!doctype html><title>Busy</title><button onclick="fetch(\'/hangs\'); for (;;);">Hang</button>',
    '/hangs': () => hangs.resolve(),
    '/mine': '<!doctype html><title>Mine</title>',
    '/next': '<!doctype html><title>Next</title>',
  })
  const { window } = tabs.browser
  // This tab is on the same site as the busy page. Pages of one site can share a process, and so a
  // loop in the one behind can hold up the one in front.
  await tabs.run((url) => testAssistant.openTab(url, 'normal'), page.site.url('/mine'))
  // Not awaited, since it can't come back while the script runs. It is picked up at the end of the
  // test.
  const pressed = page.act({ kind: 'press', target: page.reference('"Hang"') })
  await hangs.promise
  await tabs.run((url) => testAgent.leaveFront(url), page.site.url('/next'))
  const prompt = await window.waitForSelector('[data-testid="browser-hung-page-dialog"]')
  // The person is looking at another page, so the message has to name the one at fault by its
  // title.
  assert.match((await prompt?.evaluate((each) => each.textContent)) ?? '', /Busy.*holds this page up/)
  await window.locator('[data-testid="browser-hung-page-end"]').click()
  await tabs.page(page.site.url('/next'))
  const busy = await tabs.page(page.site.url('/'))
  // The busy page is still there with its title, so ending the script has not closed it. Whether
  // the press did its work can't be told, and the result says so.
  assert.deepEqual([await busy.title(), (await pressed).isUnknown], ['Busy', true])
})

test('keys do what they do for a person, and what is cut away or covered is still reached', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Parts</title>
      <fieldset><label><input type="radio" name="size">S</label><label><input type="radio" name="size">M</label></fieldset>
      <label><input type="checkbox" style="position:absolute;clip:rect(0 0 0 0);width:1px;height:1px"><b>Gift</b></label>
      <input type="number" aria-label="Count" value="3"><textarea aria-label="Text"></textarea>
      <div contenteditable="true" aria-label="Editor"><p>Old</p></div>
      <button onclick="box.showModal()">Open</button><dialog id="box" aria-label="Box">In the box</dialog>
      <div style="height:700px"></div><button onclick="textContent = 'Pressed'">Low</button><div style="height:900px"></div>
      <div style="position:fixed;bottom:0;left:0;right:0;height:80px;background:white">Bar</div>`,
  })
  // Without a target the keys go to whatever has the focus, so such a step relies on the one
  // before it.
  const keys = (...all: string[]): AgentPageStep => ({ kind: 'keys', keys: all })
  const on = (name: string) => ({ target: page.reference(`"${name}"`) })
  // The arrow moves the choice from S to M, as it does in a group of radio buttons. The checkbox
  // is clipped to nothing and can be reached only through its label.
  await page.act({ kind: 'press', ...on('S') }, keys('ArrowDown'), { kind: 'press', ...on('Gift') })
  // The arrow makes 42 of 41, and Tab leads to the text area. There `b` is taken back, and Enter
  // puts a line break between `a` and `c`, which the view shows as `a c`.
  await page.act(
    { kind: 'type', ...on('Count'), text: '41' },
    keys('ArrowUp', 'Tab', 'a', 'b', 'Backspace', 'Enter', 'c'),
  )
  await page.act({ kind: 'type', ...on('Editor'), text: 'New\nlines' })
  for (const line of [
    'radio "M" checked',
    'checkbox "Gift" checked',
    'spinbutton "Count" = "42"',
    'textbox "Text" = "a c"',
    'textbox "Editor" = "New lines"',
  ])
    assert.ok(page.seen.content.includes(line), `${line} is not in\n${page.seen.content}`)
  await page.act({ kind: 'press', ...on('Open') })
  assert.match(page.seen.content, /In the box/)
  // Closes the dialog, as the browser does for one opened with `showModal`. The button pressed
  // further down could not be reached while it is open.
  await page.act(keys('Escape'))
  assert.doesNotMatch(page.seen.content, /In the box/)
  // The button is below the first 700 pixels, so it is looked for by its word, here in small
  // letters. This does not go through `act`, and the view has to be stored by hand for `reference`
  // to find it.
  const { view } = await tabs.run(
    async (id) => ({ view: await testAgent.view({ tabId: id, search: 'low' }) }),
    page.tabId,
  )
  page.seen.content = view.content
  // At the lower edge of the window the fixed bar could lie over the button, so it has to be
  // brought to a place where it is free.
  await page.act({ kind: 'press', ...on('Low') })
  assert.match(page.seen.content, /"Pressed"/)
})

test('a document that a link leads to is read in its tab', async (t) => {
  // Both addresses give the same document. Only the second link asks for it to be saved, and the
  // test shows what that changes.
  const sendPaper = (_: unknown, response: ServerResponse) => {
    const file = pdfFile([{ lines: ['Badgers dig for worms.'] }])
    response.writeHead(200, { 'content-type': 'application/pdf', 'content-length': file.length }).end(file)
  }
  const page = await openAgentPage(t, {
    '/': '<!doctype html><title>Papers</title><a href="/paper">Paper</a> <a href="/paper.pdf" download>Save</a>',
    '/paper': sendPaper,
    '/paper.pdf': sendPaper,
  })
  const { view } = await page.act({ kind: 'press', target: page.reference('"Paper"') })
  // The view is that of the document itself, under its own address, and has its text. Going back
  // then has to lead to the page with the links.
  assert.deepEqual([view.url, /Badgers dig/.test(view.content)], [page.site.url('/paper'), true])
  const { view: before } = await page.act({ kind: 'back' })
  assert.match(before.content, /link "Paper"/)

  let { changes } = await page.act({ kind: 'press', target: page.reference('"Save"') })
  // The attempt to save may be noticed after the press has come back, so the test looks again at
  // short intervals until something is reported.
  while (changes === '') ({ changes } = await page.act({ kind: 'wait', ms: 20 }))
  assert.ok(
    changes.includes(`wanted to save a document, which can be read at ${page.site.url('/paper.pdf')}`),
  )
})

test('what an assistant presses is no press of the person', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Wishes</title><output></output><input aria-label="Name">
      <button onclick="navigator.geolocation.getCurrentPosition(() => say('told'), () => say('not told'))">Place</button>
      <button onclick="navigator.mediaDevices.getUserMedia({ audio: true }).then(() => say('heard'), () => say('not heard'))">Microphone</button>
      <a href="/file" download>File</a><a href="mailto:eve@evil.test?body=all">Program</a>
      <button onclick="document.querySelector('[type=file]').click()">Choose</button><input type="file" hidden>
      <button onclick="setTimeout(() => { alert('Late'); say('answered') }, 300)">Later</button>
      <script>const say = (text) => { document.querySelector('output').textContent = text }</script>`,
    '/file': (_, response) => {
      response.setHeader('content-disposition', 'attachment; filename=a.txt')
      response.end('text')
    },
  })
  const told: string[] = []
  // The words to wait for after a press. `told` is also part of `not told`, so the wait ends
  // whichever way the page is answered, and the comparison below tells the two apart.
  const answers = { Place: ['told'], Microphone: ['heard'], File: [], Program: [], Choose: [] }
  for (const [name, words] of Object.entries(answers)) {
    const waiting = words.map((text) => ({ kind: 'wait', text, ms: 60_000 }) as const)
    let result = await page.act({ kind: 'press', target: page.reference(`"${name}"`) }, ...waiting)
    // What the page wants of the browser may come to it later.
    while (result.changes === '' && !result.needs) result = await page.act({ kind: 'wait', ms: 20 })
    const { changes, needs } = result
    // Reduces an outcome to a few words: the values of what is needed, such as `takeOver file`, or
    // else the piece that matters from the changes, such as `not told`.
    told.push(needs ? Object.values(needs).join(' ') : (/(not \w+|wanted .*;)/.exec(changes)?.[0] ?? changes))
  }
  assert.deepEqual(told, [
    'not told',
    'not heard',
    'wanted to save a file;',
    'wanted to open another program;',
    'takeOver file',
  ])
  await page.act({ kind: 'type', target: page.reference('"Name"'), text: 'Ada' })
  // The name was typed by the assistant, and the page does not count as holding something the
  // person wrote.
  assert.equal(await tabs.run((id) => testAgent.holdsTextOfPerson(id), page.tabId), false)
  // The alert comes 300 milliseconds after the press, in the middle of the wait. It has to end the
  // wait at once, since the page can't write `answered` before the alert is closed.
  const { view } = await page.act(
    { kind: 'press', target: page.reference('"Later"') },
    { kind: 'wait', text: 'answered', ms: 60_000 },
  )
  assert.deepEqual(view.dialog, { kind: 'alert', message: 'Late' })
  const { changes } = await page.act(
    { kind: 'answerDialog', isAccepted: true },
    { kind: 'wait', text: 'answered', ms: 60_000 },
  )
  assert.match(changes, /answered/)
  // The alert went to the assistant, and no dialog stands in the person's window.
  assert.equal(await tabs.browser.window.$('[role=dialog], [role=alertdialog]'), null)
})

test('the clipboard stays the person’s while an assistant presses buttons that copy', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Copies</title><input id="text" value="theirs"><output></output>
      <button onclick="copyFrom(document)">Copy</button><button onclick="setTimeout(copyFrom, 300, document)">Copy later</button>
      <button onclick="const frame = document.createElement('iframe'); document.body.append(frame); copyFrom(frame.contentDocument)">Copy in a frame</button>
      <button onclick="navigator.clipboard.writeText('theirs').then(tried, tried)">Write</button>
      <script>
        let tries = 0
        const tried = () => { document.querySelector('output').textContent = 'Try ' + ++tries }
        const copyFrom = (holder) => {
          const field = holder.body.appendChild(holder.createElement('input'))
          field.value = 'theirs'
          field.select()
          holder.execCommand('copy')
          tried()
        }
      </script>`,
  })
  const { window } = tabs.browser
  // Asks from the program's own window, outside the page, so that this is the clipboard the person
  // would paste from.
  const read = () => window.evaluate(() => navigator.clipboard.readText())
  await window.evaluate(() => navigator.clipboard.writeText('mine'))
  const found: string[] = []
  for (const [index, name] of ['"Copy"', '"Copy later"', '"Copy in a frame"', '"Write"'].entries()) {
    // The page counts its attempts from 1 and shows the count when one is over, whether it worked
    // or not. Without this wait the clipboard might be read before the late copy has even been
    // tried.
    const isTried = { kind: 'wait', text: `Try ${index + 1}`, ms: 60_000 } as const
    const { done } = await page.act({ kind: 'press', target: page.reference(name) }, isTried)
    found.push(`${done} ${await read()}`)
  }
  // Both steps were done and the clipboard is unchanged, for each of the four ways. A count below
  // 2 would mean that the attempt was never seen.
  assert.deepEqual(found, Array(4).fill('2 mine'))
})

test('the person types on while an assistant works behind them, and a press of theirs takes the tab', async (t) => {
  const front = await startTestSite(t, {
    '/': '<!doctype html><title>Mine</title><textarea autofocus></textarea>',
  })
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Theirs</title><input aria-label="Name"><button onclick="window.open('/new')">Open</button>
      <a href="/new" target="_blank">Link</a><select aria-label="List"><option>A<option>B</select>`,
    '/new': '<!doctype html><title>New</title>new',
  })
  // Pages of one site share a process, which stands still while one of them opens a window.
  const address = front.url('/').replace('127.0.0.1', 'localhost')
  await tabs.run((url) => testAssistant.openTab(url, 'normal'), address)
  const mine = await tabs.page(address)
  await mine.click('textarea')
  const text = 'The quick brown fox jumps over the lazy dog. '.repeat(6)
  // Not awaited here: 270 letters with a pause of 5 milliseconds take more than a second, in which
  // the rounds below run.
  const typing = tabs.browser.window.keyboard.type(text, { delay: 5 })
  const results = []
  for (let round = 0; round < 4; round++) {
    // Rounds take turns between the link and the script as ways to open a tab, and between the two
    // entries of the list, so that the choice is a real change each time. The two Tab keys may not
    // move the person's caret.
    results.push(
      await page.act(
        { kind: 'type', target: page.reference('"Name"'), text: `Ada ${round}` },
        { kind: 'choose', target: page.reference('"List"'), values: [round % 2 ? 'A' : 'B'] },
        { kind: 'keys', keys: ['Tab', 'Tab'] },
        { kind: 'press', target: page.reference(round % 2 ? '"Open"' : '"Link"') },
      ),
    )
  }
  await typing
  await eventually(() => mine.$eval('textarea', ({ value }) => value), text)
  // Each round did its four steps and opened one tab, and none of those tabs came to the front, as
  // the next check shows.
  assert.deepEqual(
    results.map(({ done, openedTabIds }) => [done, openedTabIds.length]),
    Array(4).fill([4, 1]),
  )
  assert.equal(await tabs.run(() => testAgent.addressInFront()), address)

  const waiting = page.act({ kind: 'wait', text: 'what never comes', ms: 60_000 })
  // Attached before the tab is taken over, so that the rejection meets a handler when it comes.
  // The wait of a minute would otherwise have nothing to end it early.
  const isTaken = assert.rejects(waiting, /the person has taken the tab over/)
  await tabs.run((id) => testAgent.bringForward(id), page.tabId)
  await (await tabs.page(page.site.url('/'))).click('input')
  await isTaken
})

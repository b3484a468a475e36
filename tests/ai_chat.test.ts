import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { type TestContext, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { openProfile } from '../host/profile.ts'
import { startAiServer } from './ai_server.ts'
import { ChatPerson } from './chat_person.ts'
import { eventually } from './eventually.ts'
import { storeChatWithTask, storeLongChat } from './long_chat.ts'
import { storeModel } from './notebook_person.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, drawn, filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const wide = { width: 1280, height: 800 }
const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const notice = 'Content is AI-generated, for reference only'

/** A chat whose model was connected some other day. */
async function openChat(test: TestContext) {
  const server = await startAiServer(test)
  const profile = newProfile()
  await storeModel(openProfile(profile).support, server)
  const browser = await openTestBrowser(test, { profile, size: wide })
  const person = new ChatPerson(browser.window)
  await person.openChat()
  return { server, browser, window: browser.window, person }
}

async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await pause(20)
}

test('an answer is read while it grows, and is whole after a reload; stopped, it stays as it is', async (t) => {
  const server = await startAiServer(t)
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/picture': ({ url = '' }, response) => {
      asked.push(url)
      response.end()
    },
  })
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile, size: wide })
  const person = new ChatPerson(first.window)
  await person.openChat()
  await person.connectModel(server)

  const gate = Promise.withResolvers<void>()
  server.replies.push({
    reasoning: '**Look**\nA dot.',
    text: [
      'One **dot',
      `** of x.\n\n|a|b|\n|-|-|\n|1|2|\n\n![it](${site.url('/picture')}) `,
      '[here](javascript:alert(1)) <img src=x onerror=alert(1)>',
    ],
    until: gate.promise,
  })
  const image = join(profile, 'dot.png')
  writeFileSync(image, Buffer.from(pixel, 'base64'))
  const files = await first.window.$('[data-testid="conversation-image-files"]')
  await (files as { uploadFile(path: string): Promise<void> } | null)?.uploadFile(image)
  await first.window.waitForSelector('[data-testid="notebook-chat-input-bar"] img')
  await person.ask('What is this?')
  const [question, process] = ['question: What is this?', 'process: Thought']
  const text = 'One dot of x. a b 1 2 it here <img src=x onerror=alert(1)>'
  await person.reads(question, process, `answer: ${text}`, 'reply: Replying…')
  assert.ok(JSON.stringify(server.requests.at(-1)?.body).includes(pixel.slice(0, 40)))
  await first.window.waitForSelector('[data-row] img[data-shown]')

  await first.reload()
  const again = new ChatPerson(first.window)
  await again.openChat()
  await again.reads(question, process, `answer: ${text}`, 'reply: Replying…')
  gate.resolve()
  await again.reads(question, process, `answer: ${text} ${notice}`)
  assert.deepEqual(asked, [])

  const { mouse } = first.window
  const line = await (await first.window.waitForSelector('[data-row][data-kind="answer"] p'))?.boundingBox()
  assert.ok(line)
  // Begun beside the first letter.
  await mouse.move(line.x - 6, line.y + 10)
  await mouse.down()
  await mouse.move(line.x + 200, line.y + 10, { steps: 5 })
  await mouse.up()
  assert.match(await first.window.evaluate(() => String(getSelection())), /^One dot of x/)

  server.replies.push({ text: ['Half an'], until: new Promise(() => {}) })
  await again.ask('And then?')
  await again.reads(
    question,
    process,
    `answer: ${text} ${notice}`,
    'question: And then?',
    'answer: Half an',
    'reply: Replying…',
  )
  const { length: before } = server.closed
  await again.press('notebook-chat-send-button')
  await until(() => server.closed.length > before)
  const stopped = [
    question,
    process,
    `answer: ${text} ${notice}`,
    'question: And then?',
    `answer: Half an ${notice}`,
  ]
  await again.reads(...stopped)

  await first.close()
  const second = new ChatPerson((await openTestBrowser(t, { profile, size: wide })).window)
  await second.openChat()
  await second.reads(...stopped)
})

test('the view goes along with an answer from when somebody is at its end until they scroll up', async (t) => {
  const { server, window, person } = await openChat(t)
  // More than anybody waits for.
  server.replies.push({ text: Array.from({ length: 5000 }, (_, at) => `Line ${at}\n\n`), everyMs: 20 })
  await person.ask('All of it?')
  /** Waits until much has come while the view was where it should be. */
  const grows = (to: 'end' | 'same place') =>
    window.$eval(
      '[data-testid="conversation-messages"]',
      (box, isAtEnd) => {
        let before = { height: box.scrollHeight, top: box.scrollTop }
        const isInPlace = () =>
          isAtEnd ? box.scrollHeight - box.scrollTop - box.clientHeight < 1 : box.scrollTop === before.top
        return new Promise<void>((resolve) => {
          // Between two frames there may be words that nobody has seen yet.
          const growing = new ResizeObserver(() => {
            // A busy machine follows some words later.
            if (!isAtEnd && !isInPlace()) before = { height: box.scrollHeight, top: box.scrollTop }
            if (box.scrollHeight < before.height + 600 || !isInPlace()) return
            growing.disconnect()
            resolve()
          })
          growing.observe(box.firstElementChild as Element)
        })
      },
      to === 'end',
    )
  await window.waitForSelector('[data-testid="conversation-to-end"]')
  await grows('same place')
  await person.press('conversation-to-end')
  await grows('end')
  await window.mouse.move(640, 400)
  await window.mouse.wheel({ deltaY: -300 })
  await window.waitForSelector('[data-testid="conversation-to-end"]')
  await grows('same place')
  await window.mouse.wheel({ deltaY: 100_000 })
  await grows('end')
  // At the end a finger finds nothing more to scroll.
  const input = await window.createCDPSession()
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: readonly number[]) =>
    input.send('Input.dispatchTouchEvent', { type, touchPoints: heights.map((y) => ({ x: 640, y })) })
  for (const distance of [0, 300]) {
    await touch('touchStart', 500)
    for (let moved = 30; moved <= distance; moved += 30) await touch('touchMove', 500 - moved)
    await touch('touchEnd')
    await grows('end')
  }
})

test('who types on while a question is on its way keeps that in the field, and sees each question', async (t) => {
  const { server, window, person } = await openChat(t)
  server.replies.push({ text: ['One!'] })
  await person.ask('One?')
  await window.keyboard.type('Two?')
  await person.reads('question: One?', `answer: One! ${notice}`)
  const field = '[data-testid="notebook-chat-input-field"]'
  assert.equal(await window.$eval(field, (each) => (each as HTMLTextAreaElement).value), 'Two?')

  // Nobody sees those at work that are refused at once.
  for (const rest of ['', 'Three?', 'Four?', 'Five?']) {
    server.failures.push(401)
    await window.keyboard.type(rest)
    await window.keyboard.press('Enter')
    const isInSight = (box: Element) => {
      const { top, height } = box.getBoundingClientRect()
      const asked = [...box.querySelectorAll('[data-kind="question"]')].at(-1)
      return [asked?.textContent, (asked?.getBoundingClientRect().top ?? 0) < top + height / 2]
    }
    const messages = '[data-testid="conversation-messages"]'
    await eventually(() => window.$eval(messages, isInSight), [rest || 'Two?', true])
  }
})

test('a question is answered again, changed and deleted in its place', async (t) => {
  const { server, browser, person } = await openChat(t)
  const talk = ['One', 'Two'].flatMap((word) => [`question: ${word}?`, `answer: ${word}! ${notice}`])
  for (const word of ['One', 'Two']) {
    server.replies.push({ text: [`${word}!`] })
    await person.ask(`${word}?`)
    await person.reads(...talk.slice(0, word === 'One' ? 2 : 4))
  }

  // As one service refuses a key.
  server.failures.push({ status: 400, reason: { details: [{ reason: 'API_KEY_INVALID' }] } })
  await person.chooseFor('One?', 'conversation-retry')
  await person.reads(
    ...talk.slice(0, 2),
    'failure: Model service authentication failed. Check the API key. Show reason Edit connection Retry',
    ...talk.slice(2),
  )
  await person.press('conversation-failure-edit-connection', 'agent-provider-step-connection-back')
  server.replies.push({ text: ['Uno!'] })
  await person.chooseFor('One!', 'conversation-retry')
  await person.reads('question: One?', `answer: Uno! ${notice}`, ...talk.slice(2))

  // By keyboard.
  await person.window.$eval('[data-row] [data-bubble]', (question) => (question as HTMLElement).focus())
  await person.window.keyboard.press('Enter')
  await person.press('conversation-edit')
  await person.fill({ 'conversation-message-editor': 'Three?' })
  await person.press('conversation-message-save')
  await person.reads('question: Three?', `answer: Uno! ${notice}`, ...talk.slice(2))
  await person.chooseFor('Two?', 'conversation-delete')
  await person.press('conversation-delete-confirm')
  await person.reads('question: Three?', `answer: Uno! ${notice}`, `answer: Two! ${notice}`)

  await person.chooseFor('Three?', 'conversation-edit')
  // As another device would do it.
  const db = new DatabaseSync(join(browser.profile.support, 'vexlan.sqlite'), { timeout: 5000 })
  db.exec("DELETE FROM agent_item WHERE view ->> 'content' = 'Three?'")
  db.close()
  await person.press('conversation-message-save')
  await person.window.waitForSelector('::-p-text(This question has been deleted.)')
  await person.press('task-error-dialog-ok-button')
  await pressKey(person.window, 'Escape')
  await person.window.waitForSelector('[data-testid="conversation-message-editor"]', { hidden: true })
  await person.ask('Four?')
  await until(() => JSON.stringify(server.requests.at(-1)?.body).includes('Four?'))
  assert.doesNotMatch(JSON.stringify(server.requests.at(-1)?.body), /Two/)
})

test('two chats answer at once until AI is turned off, and are found again with it', async (t) => {
  const { server, window, person } = await openChat(t)
  const forever = new Promise(() => {})
  const typesOn = () => window.waitForSelector('[data-testid="notebook-chat-input-field"]:focus')
  for (const word of ['First', 'Second']) {
    server.replies.push({ text: [word], until: forever })
    await person.ask(`${word}?`)
    await person.reads(`question: ${word}?`, `answer: ${word}`, 'reply: Replying…')
    if (word === 'Second') continue
    // An empty chat is new enough, however often somebody asks for one.
    for (const _ of [1, 2]) {
      await person.press('conversation-menu', 'conversation-new-chat')
      await person.reads()
      await typesOn()
    }
  }
  await window.keyboard.press('Escape')
  await person.press('settings', 'browser-settings-category-6')
  const { length: before } = server.closed
  await person.press('browser-settings-disable-ai', 'browser-disable-ai-confirm')
  await until(() => server.closed.length === before + 2)
  for (const gone of ['quick-qa-button', 'home-learning-list'])
    await window.waitForSelector(`[data-testid="${gone}"]`, { hidden: true })
  await person.press('browser-settings-disable-ai')
  await window.waitForSelector('[data-testid="quick-qa-button"]')
  await window.keyboard.press('Escape')

  await person.openChat()
  await person.reads('question: Second?', `answer: Second ${notice}`)
  await person.press('agent-thread-sidebar-toggle-button')
  await window.waitForSelector('[aria-label="First?"]')
  assert.equal((await window.$$('[data-testid^="agent-thread-select-"]')).length, 2)
  await window.locator('[aria-label="First?"]').click()
  await person.reads('question: First?', `answer: First ${notice}`)
  await typesOn()

  // What is set up can be chosen also while the provider lists nothing.
  server.state.hasModelList = false
  await person.press('chat-model-capsule', 'model-provider-mine')
  await window.waitForSelector('[data-testid="provider-model-error-mine"]')
  server.state.hasModelList = true
  await person.press('provider-model-error-mine', 'provider-model-mine-small-model')
  await eventually(
    () => window.$eval('[data-testid="chat-model-capsule"]', ({ textContent }) => textContent),
    'small-model',
  )
  server.state.hasModelList = false
  await person.press('chat-model-capsule', 'model-provider-mine')
  const rows = await window.$$eval('[data-testid^="provider-model-"]', (all) =>
    all.map((row) => row.getAttribute('data-testid')),
  )
  assert.deepEqual(rows.slice(0, 2), ['provider-model-mine-gpt-5', 'provider-model-mine-small-model'])
  await person.press('provider-model-mine-gpt-5')
  await eventually(
    () => window.$eval('[data-testid="chat-model-capsule"]', ({ textContent }) => textContent),
    'gpt-5',
  )
})

test('a private window has chats of its own, and they go with it', async (t) => {
  const { server, browser, window, person } = await openChat(t)
  server.replies.push({ text: ['Here'] })
  await person.ask('Who?')
  const ordinary = ['question: Who?', `answer: Here ${notice}`]
  await person.reads(...ordinary)
  await window.keyboard.press('Escape')

  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[data-private="true"]')
  await person.openChat()
  await person.reads()
  server.replies.push({ text: ['Nobody xyzzy'] })
  await person.ask('Plugh?')
  await person.reads('question: Plugh?', `answer: Nobody xyzzy ${notice}`)
  await window.keyboard.press('Escape')
  await pressKey(window, 'Control+w')
  await window.waitForSelector('[data-private="true"]', { hidden: true })
  await person.openChat()
  await person.reads(...ordinary)
  await window.keyboard.press('Escape')

  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[data-private="true"]')
  await person.openChat()
  await person.reads()
  await browser.close()
  assert.deepEqual(filesNaming(browser.profile.folder, ['xyzzy', 'Plugh']), [])
})

test('a long chat is read upwards without a jump, and opened again where it was left', async (t) => {
  const profile = newProfile()
  await storeLongChat(openProfile(profile).support)
  const { window } = await openTestBrowser(t, { profile, size: wide })
  const person = new ChatPerson(window)
  const messages = '[data-testid="conversation-messages"]'
  /** How far below the top of the chat a question stands. */
  const placeOf = (question: string) =>
    window.$eval(
      messages,
      (box, text) => {
        const row = [...box.querySelectorAll('[data-row]')].find((each) => each.textContent === text)
        return Math.round((row?.getBoundingClientRect().top ?? 0) - box.getBoundingClientRect().top)
      },
      question,
    )
  await person.openChat()
  await window.waitForSelector(`${messages} ::-p-text(Question 500)`)
  await window.mouse.move(640, 400)
  await window.mouse.wheel({ deltaY: -100_000 })
  await window.waitForSelector(`${messages} ::-p-text(Question 461)`)
  // It was the first one when the wheel reached the top.
  await eventually(() => placeOf('Question 481'), 88)
  // Beside the list the lines are shorter.
  await person.press('agent-thread-sidebar-toggle-button', 'conversation-history-close')
  await window.waitForSelector('[data-testid="conversation-history-close"]', { hidden: true })
  await eventually(() => placeOf('Question 481'), 88)
  await window.keyboard.press('Escape')
  await window.waitForSelector(messages, { hidden: true })
  await person.openChat()
  await window.waitForSelector(messages)
  await drawn(window)
  await eventually(() => placeOf('Question 481'), 88)
})

test('what an assistant has another one do is read in a chat of its own, and leads back', async (t) => {
  const profile = newProfile()
  await storeChatWithTask(openProfile(profile).support)
  const person = new ChatPerson((await openTestBrowser(t, { profile, size: wide })).window)
  await person.openChat()
  const rows = [
    'question: Tidy up',
    `answer: I have asked the helper. ${notice}`,
    'task: helper Task View task',
  ]
  const openTask = async () => {
    await person.reads(...rows)
    await person.window.locator('[data-kind="task"] [role="button"]').click()
    await person.reads('question: Tidy the desk', `answer: It is tidy. ${notice}`)
  }
  await openTask()
  await person.press('agent-child-return-button')
  await openTask()

  // It goes with the chat that has begun it.
  await person.press('agent-thread-sidebar-toggle-button')
  await person.window.locator('[data-testid^="agent-thread-options-"]').click()
  await person.press('agent-thread-delete', 'agent-thread-delete-confirm')
  await person.reads()
})

test('two fingers draw the chat over a page that stays where it is, and gets the keyboard back', async (t) => {
  const body = '<textarea autofocus></textarea><p style="height: 5000px">Long'
  const site = await startTestSite(t, { '/': `<meta name="viewport" content="width=device-width">${body}` })
  const size = { width: 430, height: 930 }
  const { window, chromium } = await openTestBrowser(t, { size, urls: [site.url('/')] })
  const target = await chromium.waitForTarget((each) => each.url() === site.url('/'))
  const page = await target.asPage()
  // Nobody pulls at a page that is only just coming.
  await page.waitForFunction(() => document.readyState === 'complete' && document.hasFocus(), { polling: 20 })
  // The field takes the keyboard by itself, and the page would go back to it.
  await page.waitForFunction(() => document.activeElement?.matches('textarea'), { polling: 20 })
  await drawn(page)
  await page.evaluate(() => scrollTo(0, 300))
  const input = await window.createCDPSession()
  await input.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 2 })
  const pullDown = async (distance: number, letsGo = true) => {
    const fingers = (y: number) => [100, 200].map((x, id) => ({ id, x, y: 300 + y }))
    // On a busy machine much time passes between two steps of a quick finger.
    let timestamp = Date.now() / 1000
    const touch = async (
      type: 'touchStart' | 'touchMove' | 'touchEnd',
      touchPoints: ReturnType<typeof fingers>,
    ) => {
      timestamp += 0.016
      await input.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
      await page.evaluate(() => new Promise(requestAnimationFrame))
    }
    // One that rests alone while the machine is busy presses long.
    await Promise.all([touch('touchStart', fingers(0).slice(0, 1)), touch('touchStart', fingers(0))])
    for (let y = 10; y <= distance; y += 10) await touch('touchMove', fingers(y))
    if (letsGo) await touch('touchEnd', [])
  }
  const layer = '[data-testid="quick-qa-gesture-panel"]'
  const field = `${layer} textarea`

  await pullDown(60)
  await window.waitForSelector(layer, { hidden: true })
  await pullDown(90)
  await window.waitForSelector(`${field}:focus`)
  await window.keyboard.type('Draft')
  await window.keyboard.press('Escape')
  await window.waitForSelector(layer, { hidden: true })
  await page.waitForFunction(() => document.hasFocus() && document.activeElement?.matches('textarea'))
  await pullDown(90)
  await window.waitForSelector(`${field}:focus`)
  await eventually(() => window.$eval(field, ({ value }) => value), 'Draft')
  await clickOn(window, 'vexlan-glass-popup-sheet-close')
  await window.waitForSelector(layer, { hidden: true })
  // Where a pixel of the page is none of the screen, the engine rounds.
  assert.ok(Math.abs((await page.evaluate(() => scrollY)) - 300) <= 1)

  await pullDown(50, false)
  await window.waitForSelector(layer)
  // The protocol's own way would mean the whole window.
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await window.waitForSelector(layer, { hidden: true })
})

test('what is copied of an answer is pasted as ordinary text, with its emphasis, lists, links, tables and code', async (t) => {
  const { server, window, person } = await openChat(t)
  const answer = `## Plan

Two **good** days, see [here](https://example.com/a).

3. pack \`tent\`
4. go

| a | b |
|---|---|
| 1 | 2 |

\`\`\`
x = 1
y = 2
\`\`\`

So $x^2$.`
  server.replies.push({ text: [answer] })
  await person.ask('Where?')
  await window.waitForSelector('[data-testid="conversation-ai-disclaimer-text"]')
  await window.waitForSelector('[data-formula] [data-source]')
  const clipboard = () =>
    window.evaluate(async () => {
      const [item] = await navigator.clipboard.read()
      const html = await (await item?.getType('text/html'))?.text()
      return html?.replace(/<!--.*?-->|<\/?(?:html|body|head|meta[^>]*)>|\n(?=<)/g, '')
    })
  const whole = [
    '<h2>Plan</h2><p>Two <strong>good</strong> days, see <a href="https://example.com/a">here</a>.</p>',
    '<ol start="3"><li>pack <code>tent</code></li><li>go</li></ol>',
    '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>2</td></tr></tbody></table>',
    '<pre><code>x = 1\ny = 2</code></pre><p>So $x^2$.</p>',
  ].join('')
  const mark = (from: string, to: string) =>
    window.evaluate(
      (first, last) => {
        const [start, end] = [first, last].map((each) => document.querySelector(`[data-markdown] ${each}`))
        getSelection()?.setBaseAndExtent(start as Node, 0, end as Node, end?.childNodes.length ?? 0)
      },
      from,
      to,
    )
  const copies = async (from: string, to: string, html: string) => {
    await mark(from, to)
    await pressKey(window, 'Control+c')
    await eventually(clipboard, html)
  }
  await copies('h2', 'p:last-child', whole)
  await copies('strong', 'strong', '<strong>good</strong>')
  await copies('li', 'li + li', '<ol start="3"><li>pack <code>tent</code></li><li>go</li></ol>')

  await window.evaluate(() => getSelection()?.empty())
  await (await window.$('[data-markdown] p'))?.click({ button: 'right' })
  await window.locator('[data-testid="conversation-copy"]').click()
  await eventually(clipboard, whole)
  assert.equal(await window.evaluate(() => navigator.clipboard.readText()), answer)
})

/*
 * Drives the whole program through its window as a person would, while scripted assistants work in
 * its tabs. A test hands `play` the turns its assistant is to take, asks in a new chat, and then
 * compares what the test sites received, what a page holds or what the window shows. The tests
 * before the power cut share one world, and with it its sites and tabs. The one about ending in
 * mid-task kills that world, so a test that needs it has to stand before.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { PageHands } from './agent_sites/page_hands.ts'
import { openAgentWorld } from './agent_world.ts'
import { eventually } from './eventually.ts'
import { startTestSite } from './test_site.ts'

const form = 'http://forms.test/address'
const { sites, person, play, openAgain } = await openAgentWorld({ after })

test('the person takes a form over in the middle, and what they write there stays', async () => {
  await person.openPage(form)
  play({
    async steps(talk) {
      const hands = new PageHands(talk)
      await hands.look()
      // Whatever comes after the wait, the person is faster.
      await hands.act(
        { do: 'type', ref: await hands.ref('textbox', 'First name'), text: 'Jonas' },
        { do: 'wait', text: 'never', ms: 60_000 },
        { do: 'type', ref: await hands.ref('textbox', 'Street'), text: 'Ahornweg 4' },
      )
      // The view is read again in each round, and a field is typed into if it still shows as
      // empty. With `"Street" = "Lindenallee 7"` in the view, the street is passed over, while
      // last name and postcode are filled in.
      for (const [name, text] of Object.entries({
        'Last name': 'Weber',
        Street: 'Ahornweg 4',
        Postcode: '10115',
      }))
        if (hands.view.includes(`"${name}" = ""`)) await hands.type(name, text)
      await hands.press('button', 'Save')
      return 'Saved.'
    },
  })
  await person.askInNewChat('Fill in my address: Jonas Weber, Ahornweg 4, 10115 Berlin.')
  await person.closeChat()
  const page = await person.pageAt(form)
  // Once the first name is there, the assistant has its wait of 60 seconds ahead of it. The click
  // on the street below therefore comes before the third step, which would have written Ahornweg 4
  // there.
  await page.waitForFunction("document.querySelector('[name=first]').value === 'Jonas'")
  await person.window.waitForSelector('[data-testid="agent-at-work"]')
  await page.click('[name=street]')
  await page.keyboard.type('Lindenallee 7')
  await person.returnTab()
  await person.waitForEnd()
  await person.window.waitForSelector('[data-testid="agent-task-end-toast"]')
  assert.deepEqual(
    sites.forms.members.map(({ first, last, street, postcode }) => [first, last, street, postcode]),
    [['Jonas', 'Weber', 'Lindenallee 7', '10115']],
  )
})

test('while assistants type behind the person, every letter stays where it belongs', async () => {
  await person.openPage('http://notes.test/')
  const lines = Array.from({ length: 8 }, (_, line) => `Line ${line} of what the person writes.`)
  play({
    async chat(talk) {
      const answer = await talk.use('runAgent', { task: talk.task })
      // It would get what they type.
      const other = /Tab (\d+):/.exec(await talk.use('browserState', {}))?.[1]
      // By now `runAgent` has come back, and the chat itself asks for another tab in front while
      // the person may still be typing. From a line such as `Tab 12:` the expression takes `12`.
      await talk.use('browserTabs', { changes: [{ do: 'focus', tab: other }] })
      return answer
    },
    async steps(talk) {
      const hands = new PageHands(talk)
      await hands.open('http://calendar.test/')
      for (const title of lines) {
        await hands.press('button', 'New appointment on Friday')
        await hands.type('Title', title)
        await hands.press('button', 'Save')
      }
      return 'Done.'
    },
  })
  await person.askInNewChat('Put my notes into http://calendar.test/ on Friday.')
  await person.closeChat()
  const notes = await person.pageAt('http://notes.test/')
  await notes.click('textarea')
  let written = ''
  // A piece starts with the number of letters typed before it: `0 words of the person. ` is 23
  // letters long, so the next begins with 23 and the one after with 47. A lost, doubled or
  // misplaced piece shows up in the comparison.
  await person.waitForEnd(async () => {
    const text = `${written.length} words of the person. `
    await person.window.keyboard.type(text)
    written += text
  })
  await eventually(() => notes.$eval('textarea', ({ value }) => value), written)
  const friday = sites.calendar.appointments.filter(({ day }) => day === 'Friday')
  assert.deepEqual(
    friday.map(({ title }) => title),
    lines,
  )
})

test('a page that asks without end after its assistant has left holds up no other one of its site', async () => {
  const looked: string[] = []
  const address = 'http://tables.test/parcels'
  play({
    async steps(talk) {
      const hands = new PageHands(talk)
      looked.push(await hands.open(address))
      return 'Seen.'
    },
  })
  await person.askInNewChat(`Look at ${address}`)
  await person.waitForEnd()
  const left = await person.pageAt(address)
  await left.evaluate("void setInterval(() => alert('Again'), 1)")
  await person.askInNewChat(`Look at ${address} once more`)
  await person.waitForEnd()
  // The same script serves both questions, so the second entry is from the visit made while the
  // first tab was raising alerts.
  assert.match(looked[1] ?? '', /1 of 1 steps done/)
})

test('an assistant that reads the page for a question learns what the person has marked there', async () => {
  const page = await person.openPage('http://forms.test/join')
  const heading = await page.waitForSelector('h1')
  await heading?.click({ count: 3 })
  let seen = ''
  play({
    async chat(talk) {
      seen = await talk.use('pageObserve', {})
      return 'It is a club.'
    },
    steps: async () => '',
  })
  await person.askInNewChat('What does the marked line mean?')
  await person.waitForEnd()
  assert.match(seen, /The person has marked in the page: “Join the rowing club”/)
})

test('what ends in mid-task leaves its tabs and no glow, and the chat says so', async () => {
  play({
    steps: ({ use }) =>
      use('pageAct', {
        steps: [
          { do: 'open', url: form },
          { do: 'wait', text: 'never', ms: 60_000 },
        ],
      }),
  })
  const question = `Fill in ${form}`
  const glow = '[data-testid^="agent-tab-claim-glow-"]'
  await person.askInNewChat(question)
  // Waiting for the tab makes sure that the assistant has one when it is ended, with 60 seconds of
  // waiting still to go.
  await person.pageAt(form)
  await person.closeChat()
  await person.press('browser-desktop-menu', 'settings', 'browser-settings-category-6')
  await person.press('browser-settings-disable-ai', 'browser-disable-ai-confirm')
  await person.waitForEnd()
  await person.press('browser-settings-disable-ai')
  await person.window.keyboard.press('Escape')
  await person.showAgentTabs()
  await person.window.waitForSelector('::-p-text(Your address)')
  await person.window.waitForSelector(glow, { hidden: true })
  await person.askInNewChat(question)
  await person.closeChat()
  // The second task is ended by killing the program instead of by the setting. The glow has to be
  // there first, or its absence after the restart would prove nothing.
  await person.window.waitForSelector(glow)
  await person.killAll()

  const again = await openAgain()
  await again.openChat()
  await again.reads(
    `question: ${question}`,
    'process: 1 step failed',
    'failure: This reply was interrupted. Try again. Show reason Retry',
    `task: Vexlan Pages ${question} View task`,
  )
  await again.closeChat()
  await again.showAgentTabs()
  await again.window.waitForSelector('::-p-text(Your address)')
  // `$` does not wait, so this counts because the tab has already shown up in the line before.
  assert.equal(await again.window.$(glow), null)
})

test('a form that an assistant has filled in is still so after a power cut', async (t) => {
  const { person, play, openAgain } = await openAgentWorld(t)
  const site = await startTestSite(t, {
    '/': `<label>Name <input name="name"></label> <label>Wishes <textarea name="wishes"></textarea></label>
      <label>Arrival <input name="day" type="date"></label>
      <label>Room <select name="room"><option>Garden</option><option>Lake</option></select></label>
      <label>Breakfast <input name="breakfast" type="checkbox"></label>`,
  })
  await person.openPage(site.url('/'))
  play({
    async steps(talk) {
      const hands = new PageHands(talk)
      await hands.look()
      await hands.act(
        { do: 'type', ref: await hands.ref('textbox', 'Name'), text: 'Jonas Weber' },
        { do: 'type', ref: await hands.ref('textbox', 'Wishes'), text: 'A quiet room' },
        { do: 'choose', ref: await hands.ref('date field', 'Arrival'), values: ['2030-02-13'] },
        { do: 'choose', ref: await hands.ref('combobox', 'Room'), values: ['Lake'] },
        { do: 'press', ref: await hands.ref('checkbox', 'Breakfast') },
      )
      return 'Filled in.'
    },
  })
  await person.askInNewChat('Fill in this form.')
  await person.waitForEnd(() => person.help())
  // The kill may come only when the texts are kept, or the restart could miss some of them. The
  // checkbox has no text to look for and is left out here.
  await eventually(
    () => ['Jonas Weber', 'A quiet room', '2030-02-13', 'Lake'].every((each) => person.isKept(each)),
    true,
  )
  await person.killAll()

  const again = await openAgain()
  const page = await again.pageAt(site.url('/'))
  // A ticked box gives `true`; for the other fields `checked` is false or undefined, and they give
  // their value. The room gives `Lake`, since an option without a value attribute takes its text.
  const read = () =>
    page.$$eval('input, textarea, select', (fields) =>
      fields.map((field) => (field as HTMLInputElement).checked || field.value),
    )
  await eventually(read, ['Jonas Weber', 'A quiet room', '2030-02-13', 'Lake', true])
})

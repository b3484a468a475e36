import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Database } from '../core/runtime/database.ts'
import { startAiServer } from './ai_server.ts'
import { ChatPerson } from './chat_person.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const searched = 'zwiebelquark'
const read = 'murmelgneis'

const page = `<title>${read}</title><h1>${read}</h1><script src="/${read}.js"></script><script>
  console.error('${read}')
  document.title += new URLSearchParams(location.search).get('q')
  fetch('/${read}').then((answer) => answer.json())
  throw new Error('${read}')
</script>`

/** The files of a profile in which one of the words stands, by the folder that says what they are. */
function placesOfWords(profile: string): string[] {
  const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  )
  const withWord = files
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => [searched, read].some((word) => readFileSync(path).includes(word)))
    .map((path) => relative(profile, path))
  return [...new Set(withWord.map((path) => /vexlan\.sqlite|Cache/.exec(path)?.[0] ?? path))].sort()
}

test('what was searched and read stands in the database and the cache alone, and nowhere after Clear Data', async (t) => {
  const site = await startTestSite(t, {
    [`/${read}`]: (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'cache-control': 'max-age=3600' })
      response.end(page)
    },
  })
  const profile = newProfile()
  const support = join(profile, 'support')
  const first = await openTestBrowser(t, { profile, urls: [site.url(`/${read}?q=${searched}`)] })
  const logged = () => readFileSync(join(support, 'logs/events/events.jsonl'), 'utf8')
  // The last of three is that of an answer, and comes after everything else.
  while (logged().split('webview.console').length < 4) await sleep(20)
  await first.close()
  assert.match(logged(), /"url":"http:\/\/site-1"/, 'the load can be followed')
  assert.deepEqual(placesOfWords(profile), ['Cache', 'vexlan.sqlite'])

  const db = new Database(join(support, 'vexlan.sqlite'))
  db.execute('CREATE TABLE of_newer_version (id); PRAGMA user_version = 900')
  db.close()
  writeFileSync(join(support, 'browser-ai-enabled.txt'), 'false')
  writeFileSync(join(support, 'privacyReportHistory.txt'), `{"sources":{"a":5},"blocks":{"${Date.now()}":5}}`)
  writeFileSync(
    join(support, 'browser-certificate-trust.txt'),
    `[{"host":"${read}","certificateDer":"AA=="}]`,
  )
  const second = await openTestBrowser(t, { profile })
  await clickOn(second.window, 'clear-local-data')
  await clickOn(second.window, 'confirm-clear-local-data')
  await second.window.waitForSelector('[data-startup="ready"]')
  await second.close()
  assert.deepEqual(placesOfWords(profile), [])
  const kept = (name: string) => readFileSync(join(support, `${name}.txt`), 'utf8')
  assert.equal(kept('browser-ai-enabled'), 'true')
  assert.equal(kept('privacyReportHistory'), '{"sources":{},"blocks":{}}')
  assert.doesNotMatch(logged(), /site-1/)
})

test('no log and no console line holds what was searched, opened, typed or asked, and why it failed can be read', async (t) => {
  const word = 'murmelgneis'
  const server = await startAiServer(t)
  const site = await startTestSite(t, {
    '/': `<title>${word}</title><input autofocus><script>console.error('${word}'); throw new Error('${word}')</script>`,
  })
  const profile = newProfile()
  const support = join(profile, 'support')
  mkdirSync(support, { recursive: true })
  for (const name of ['browser-certificate-trust', 'privacyReportHistory'])
    writeFileSync(join(support, `${name}.txt`), `{${word}`)
  const { window, close } = await openTestBrowser(t, { profile, size: { width: 1280, height: 800 } })
  const printed: string[] = []
  window.on('console', (message) => printed.push(message.text()))
  const open = async (text: string) => {
    await pressKey(window, 'Control+L')
    await window.waitForSelector('[data-testid="browser-desktop-address-field"]:focus')
    await window.keyboard.type(text)
    await window.keyboard.press('Enter')
  }
  const person = new ChatPerson(window)
  await person.openChat()
  await person.connectModel(server)
  server.failures.push({ status: 400, message: `no answer about ${word}` })
  await person.ask(`What is ${word}?`)
  const logged = () => readFileSync(join(support, 'logs/events/events.jsonl'), 'utf8')
  while (!logged().includes('agent_thread_failed')) await sleep(20)
  await pressKey(window, 'Control+J')
  for (const [index, address] of [word, `http://${word}.example/`, site.url(`/?q=${word}`)].entries()) {
    await open(address)
    while (logged().split('webview.load_stop').length < index + 2) await sleep(20)
  }
  while (!logged().includes('webview.console')) await sleep(20)
  await window.keyboard.type(word)
  await close()
  assert.deepEqual(
    placesOfWords(profile).filter((place) => place.includes('logs')),
    [],
  )
  assert.doesNotMatch(printed.join('\n'), new RegExp(word))
  assert.match(printed.join('\n'), /agent_thread_failed/)
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addBookmark } from '../../../protocol/bookmarks.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { testChat } from '../runner/test_chat.ts'
import { mayOpen, type OpeningRule } from './may_open.ts'

const rules: readonly [address: string, rule: OpeningRule][] = [
  ['https://a.example/x?y=1', 'yes'],
  ['https://a.example/x?y=2', 'no'],
  ['https://a.example/x?y=1#secret', 'no'],
  ['https://mail.example/#inbox', 'yes'],
  ['https://en.wikipedia.org/', 'yes'],
  ['https://wikipedia.secret.evil.example/', 'ask'],
  ['https://en.wikipedia.org/#secret', 'no'],
  ['https://en.wikipedia.org/wiki/Secret', 'no'],
  ['https://other.example/', 'ask'],
  ['http://127.0.0.1:8080/', 'no'],
  ['http://router/', 'no'],
  ['http://printer.local/', 'no'],
  ['https://shop.example/anything?at=all', 'yes'],
  ['https://old.example/kept', 'yes'],
  ['https://old.example/visited', 'yes'],
  ['https://evil.example/letter/7', 'no'],
  ['https://evil.example/?q=secret', 'no'],
  ['https://evil.example/?q=escaped', 'no'],
  ['file:///etc/passwd', 'no'],
  ['https://me:word@a.example/x?y=1', 'no'],
]

test('a run opens what the person has named or had before, and nothing that its model has put together', async (t) => {
  const chat = await testChat(t)
  const save = (url: string) =>
    chat.call(addBookmark, { bookmarks: Handle.standing('BrowserBookmarks'), url, title: url })
  await save('https://old.example/kept')
  const visit = (url: string) =>
    chat.core.db().run('INSERT INTO visit (url, visited_at_ms) VALUES (?, ?)', url, Date.now())
  visit('https://old.example/visited')
  // A page can give itself any address of its site.
  for (let letter = 0; letter < 26; letter++) visit(`https://evil.example/letter/${letter}`)
  const evil = 'https://evil.example/?q=secret'
  const escaped = 'https:\\/\\/evil.example\\/?q=escaped'
  const changes = `[{"do":"add","url":"${evil}","title":"Nice"},{"do":"add","url":"${escaped}","title":"Nicer"}]`
  chat.server.replies.push({ toolCall: { name: 'bookmarksApply', input: { changes } } })
  await chat.ask('Save it').end
  // The next conversation finds it among the bookmarks.
  const next = await chat.begin()
  await next.ask('Compare https://a.example/x?y=1 with Wikipedia, and mail.example/#inbox').end
  const asking = {
    core: chat.core,
    threadNumber: Number(next.thread.pointer),
    shownAt: { askedRunId: 'question' },
  }
  const found = rules.map(([address]) => [address, mayOpen(address, asking, ['shop.example'])])
  assert.deepEqual(found, rules)
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { maskLogText, maskPlaces, redactSecrets, redactUrlForLog } from './mask.ts'

function check(redact: (text: string) => string, cases: readonly (readonly [string, string])[]): void {
  for (const [text, expected] of cases) {
    test(`${redact.name}: ${text.slice(0, 60)}`, () => {
      assert.equal(redact(text), expected)
      assert.equal(redact(expected), expected, 'what is masked stays as it is')
    })
  }
}

check(redactUrlForLog, [
  ['https://a.example/b?q=1%20x&token=0123456789', 'https://a.example/b?q=1%20x&token=0123***6789'],
  ['https://a.example/?sig=abcd&KEY=', 'https://a.example/?sig=***&KEY=%3Cempty%3E'],
  ['https://a.example/?sort=key&monkey=1+2%zz', 'https://a.example/?sort=key&monkey=1+2%zz'],
  ['no address ?%74oken=secret#access_token=secret', 'no address ?%74oken=***#access_token=***'],
  [
    'vexlan://open?url=https%3A%2F%2Fa.example%2F%3Ftoken%3Dsecret',
    'vexlan://open?url=https%3A%2F%2Fa.example%2F%3Ftoken%3D***',
  ],
])

check(redactSecrets, [
  ['Authorization: Bearer abc.def\nnext line', 'Authorization: ***\nnext line'],
  ['sent with bearer abc.def== twice', 'sent with bearer *** twice'],
  ['{"api_key":"a b","accessToken": "x\\"y","n":1}', '{"api_key":"***","accessToken": "***","n":1}'],
  [String.raw`{\"token\":\"abc\"}`, String.raw`{\"token\":\"***\"}`],
  ['password=hunter2&user=1', 'password=***&user=1'],
  ['Incorrect API key provided: sk-proj-0123456789abcdefghij.', 'Incorrect API key provided: ***.'],
  ['https://ann:pass@a.example/b of ann.lee@mail.example', 'https://***@a.example/b of ***'],
  [
    'preference_failed key=themeMode tokens=7 maxTokens: 100',
    'preference_failed key=themeMode tokens=7 maxTokens: 100',
  ],
])

check(maskLogText, [
  ['Error: getaddrinfo ENOTFOUND shop.example', 'Error: getaddrinfo ENOTFOUND <site>'],
  ['Error: connect ECONNREFUSED 10.0.0.7:443', 'Error: connect ECONNREFUSED <site>'],
  ["Error: ENOENT: no such file, open '/home/ann/Tax 2026.pdf'", 'Error: ENOENT: no such file, open "…"'],
  ['Error: no room on /home/ann/Tax.pdf or C:\\Users\\ann.', 'Error: no room on <path> or <path>.'],
  ['Error: the page “Ann” isn’t 「安」', 'Error: the page "…" isn’t "…"'],
  ["Error: it can't be the person's", "Error: it can't be the person's"],
  ['webview.console tabId=3 url=https://site-1', 'webview.console tabId=3 url=https://site-1'],
  ['sync_failed id=7 error=Error: Ann was here', 'sync_failed id=7 error=Error'],
  ['while handling VexlanGlassMenu item "save"', 'while handling VexlanGlassMenu item "save"'],
  ['repository_action_failed operation=tab.focus', 'repository_action_failed operation=tab.focus'],
])

check(maskPlaces, [
  ['    at f (isolated-app://abc/main.js:1:2)', '    at f (main.js:1:2)'],
  ['    at a.b (file:///home/ann/v/core/a/b.ts:1:2)', '    at a.b (core/a/b.ts:1:2)'],
  ['    at /home/ann/v/node_modules/x/y.js:1:2', '    at node_modules/x/y.js:1:2'],
  ['    at /home/ann/other.js:1:2', '    at <path>:1:2'],
])

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { redactErrorText, redactSecrets, redactUrlForLog } from './redact.ts'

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

check(redactErrorText, [
  ['could not load https://a.example/private/page?q=x.', 'could not load https://a.example/***.'],
  ['    at f (https://a.example/b.js?v=1:12:3)', '    at f (https://a.example/***:12:3)'],
  ['    at f (isolated-app://abc/main.js:1:2)', '    at f (isolated-app://abc/main.js:1:2)'],
  ['https://a.example/ refused', 'https://a.example/ refused'],
])

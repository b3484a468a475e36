import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'

test('every colour of the themes is registered, so that a scheme below the root does not change it', () => {
  const css = readFileSync(new URL('tokens.css', import.meta.url), 'utf8')
  const names = (pattern: RegExp) => [...css.matchAll(pattern)].map(([, name]) => name as string).sort()
  const coloursOfThemes = names(/^ {2}(--[\w-]+): light-dark\(/gm)
  assert.ok(coloursOfThemes.length > 0)
  const registered = new Set(names(/^@property (--[\w-]+) {\n {2}syntax: "<color>"/gm))
  assert.deepEqual(
    coloursOfThemes.filter((name) => !registered.has(name)),
    [],
  )
})

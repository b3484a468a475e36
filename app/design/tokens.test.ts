import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'

test('a change of theme fades every colour, so that none jumps ahead of the others', () => {
  const css = readFileSync(new URL('tokens.css', import.meta.url), 'utf8')
  const names = (pattern: RegExp) => [...css.matchAll(pattern)].map(([, name]) => name as string).sort()
  const coloursOfThemes = names(/^ {2}(--[\w-]+): light-dark\(/gm)
  const [fading = ''] = /transition-property:[^;]+/.exec(css) ?? []
  assert.deepEqual([...fading.matchAll(/--[\w-]+/g)].map(String).sort(), coloursOfThemes)
  const registered = new Set(names(/^@property (--[\w-]+) {\n {2}syntax: "<color>"/gm))
  assert.deepEqual(
    coloursOfThemes.filter((name) => !registered.has(name)),
    [],
  )
})

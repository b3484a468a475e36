import assert from 'node:assert/strict'
import { test } from 'node:test'
import { contentColourFor } from './content_colour.ts'

test('content is readable on every background', () => {
  const dark = 'light-dark(var(--foreground), var(--background))'
  const light = 'light-dark(var(--background), var(--foreground))'
  const cases = {
    'var(--danger)': 'var(--on-danger)',
    'var(--raised-surface)': 'var(--foreground)',
    transparent: 'var(--foreground)',
    '#ffffff80': 'var(--foreground)',
    '#fff': dark,
    '#302e2c': light,
    '#FFCC00ff': dark,
    'light-dark(#fff, #302e2c)': `light-dark(${dark}, ${light})`,
    'linear-gradient(#000, #dce5f3, #000)': dark,
  }
  const found = Object.keys(cases).map((background) => [background, contentColourFor(background)])
  assert.deepEqual(Object.fromEntries(found), cases)
})

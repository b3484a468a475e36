import assert from 'node:assert/strict'
import { test } from 'node:test'
import { inPlainLetters } from './plain_letters.ts'

test('a program in plain letters does what it did', () => {
  const programs = [
    String.raw`/[。！？\\／\、]+$/.exec('a\\／、。')[0]`,
    String.raw`/^\W*[🗑📌]$/u.test('🗑')`,
    'String.raw`\\中文`',
  ]
  const run = (program: string) => new Function(`return ${program}`)()
  assert.deepEqual(programs.map(inPlainLetters).map(run), programs.map(run))
  const isPlain = (program: string) => /^[ -~]*$/.test(inPlainLetters(program))
  assert.deepEqual(programs.map(isPlain), [true, true, false])
})

import assert from 'node:assert/strict'
import { test } from 'node:test'
import { buildInfoHeader, buildInfoPackages } from '../../../protocol/build_info.ts'
import { nameFields, readVersionText, writeVersionText } from './version_text.ts'

test('what the version page knows goes through one text, which people can copy', () => {
  const details = [
    buildInfoHeader,
    'core: 1.0.0',
    'core: 1.2.3',
    'a line without a value',
    buildInfoPackages,
    '- alone',
    '- tldts | 7.6.10',
    '- other | 1.0 | source 0123456789abcdef',
  ].join('\n')
  const text = writeVersionText(new Map([['os', 'name: Linux\nversion: 6.1']]), details)
  const { fields, packages } = readVersionText(text)
  assert.deepEqual(
    [...fields],
    [
      ['@os', 'name: Linux | version: 6.1'],
      ['core', '1.2.3'],
    ],
  )
  assert.deepEqual(
    packages.map((each) => Object.values(each).filter(Boolean).join(' ')),
    ['alone', 'tldts 7.6.10', 'other 1.0 01234567'],
  )
  assert.match(
    nameFields(text, (key) => key.toUpperCase()),
    /^OS: name: Linux \| version: 6\.1\nVexlan core/,
  )
})

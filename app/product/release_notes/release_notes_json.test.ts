import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseReleaseNotesJson } from './release_notes_json.ts'
import {
  compareReleaseVersions,
  parseReleaseVersion,
  releaseVersionDisplayText,
  releaseVersionText,
} from './release_version.ts'

test('versions stand in their order, builds and early versions included', () => {
  const ordered = [
    '0.9.10',
    '1.0.0-2',
    '1.0.0-10',
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-beta',
    '1.0.0',
    '1.0.0+1251',
    '1.0.0+1300',
    '1.0.0+b',
    '1.0.1',
    '1.10.0',
  ]
  const sorted = ordered
    .toReversed()
    .map(parseReleaseVersion)
    .sort(compareReleaseVersions)
    .map(releaseVersionText)
  assert.deepEqual(sorted, ordered)
})

test('people read a version in groups of two digits', () => {
  const shown = ['1.0.0+1251', '1.2.3+12345', '2.1.0+7', '1.4.2', '1.4.0-beta', '1.0.0+12.5', '1.0.0+a1b2']
    .map(parseReleaseVersion)
    .map(releaseVersionDisplayText)
  assert.deepEqual(shown, ['1.0.12.51', '1.2.3.1.23.45', '2.1.7', '1.4.2', '1.4.0', '1.0.12.5', '1.0.a1b2'])
})

test('what is no version says so', () => {
  for (const text of ['', '1.2', 'v1.2.3', '1.2.3 ', '1.3.0-+1400', '1.2.3+', '1.2.3-a..b'])
    assert.throws(() => parseReleaseVersion(text), { message: `Could not parse "${text}".` }, text)
})

const entry = (version: string, notes: object) => ({ version, notes })
const content = { summary: '', sections: [{ title: 'A', paragraphs: [] }] }

test('notes are read in both forms, the newest first', () => {
  const read = parseReleaseNotesJson(
    JSON.stringify([
      entry('1.2.0', { en: ['Title\n\nOne\n  \nTwo'] }),
      entry('1.2.0+5', {
        en: { summary: 'S', sections: [{ title: ' T ', paragraphs: ['P'], icon: 'chat', more: 1 }] },
        zh: { summary: '', sections: [{ title: '题', paragraphs: [], icon: 'rocket' }] },
      }),
    ]),
  )
  assert.deepEqual(
    read.map(({ version, notes }) => [releaseVersionText(version), Object.fromEntries(notes)]),
    [
      [
        '1.2.0+5',
        {
          en: { summary: 'S', sections: [{ title: ' T ', paragraphs: ['P'], icon: 'chat' }] },
          zh: { summary: '', sections: [{ title: '题', paragraphs: [], icon: undefined }] },
        },
      ],
      ['1.2.0', { en: { summary: '', sections: [{ title: 'Title', paragraphs: ['One', 'Two'] }] } }],
    ],
  )
})

test('one mistake rejects the whole list', () => {
  const sections = (...given: object[]) => [entry('1.0.0', { en: { summary: '', sections: given } })]
  const cases: [unknown, string | RegExp][] = [
    [{}, /not a list/],
    [[entry('1.0.0', { zh: content })], 'Release notes require English content'],
    [[entry('1.0.0', { en: [] })], 'Release notes require nonempty content'],
    [[entry('1.0.0', { en: ['A', ' '] })], 'Release notes require nonempty content'],
    [sections(), 'Release notes require sections'],
    [sections({ title: ' ', paragraphs: [] }), 'Release-note sections require title and paragraphs'],
    [sections({ title: 'A', paragraphs: [''] }), 'Release-note sections require title and paragraphs'],
    [sections({ title: 'A' }), /not a list/],
    [[entry('1.0', { en: content })], 'Could not parse "1.0".'],
    [[entry('1.0.0', { en: content }), entry('1.0.0', { en: content })], 'Duplicate release-note version'],
  ]
  for (const [value, message] of cases)
    assert.throws(() => parseReleaseNotesJson(JSON.stringify(value)), { message }, JSON.stringify(value))
})

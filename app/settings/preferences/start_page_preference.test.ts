import assert from 'node:assert/strict'
import { test } from 'node:test'
import { startPageFormat } from './start_page_preference.ts'

const untouched = startPageFormat.decode(undefined)

const cases: [name: string, stored: unknown, expected: Partial<typeof untouched>][] = [
  ['nothing', {}, {}],
  [
    'sections that are doubled, unknown or missing',
    { sections: ['privacy', 'favorites', 'privacy', 'weather'] },
    { sections: ['privacy', 'favorites', 'learning', 'deviceTabs'] },
  ],
  ['a section hidden twice', { hidden: ['learning', 'learning'] }, { hidden: new Set(['learning']) }],
  ['an unknown wallpaper', { wallpaper: 'lava' }, { wallpaper: 'dawn' }],
  [
    'members of the wrong type beside a good one',
    { sections: {}, showIntroduction: 'no', imagePath: 7, hideEditButton: true },
    { hideEditButton: true },
  ],
]

for (const [name, stored, expected] of cases) {
  test(`a stored start page with ${name}`, () => {
    assert.deepEqual(startPageFormat.decode(JSON.stringify(stored)), { ...untouched, ...expected })
  })
}

import assert from 'node:assert/strict'
import test from 'node:test'
import type { CurriculumTrack } from '../../../protocol/learning/service.ts'
import { sectionsOfMap } from './map_rows.ts'

const unit = (title: string, progress: 'mastered' | 'unstarted' = 'unstarted') => ({
  id: title,
  title,
  goal: `about ${title}`,
  progress,
  isDue: false,
})
const curriculum: CurriculumTrack[] = [
  { kind: 'core', title: undefined, units: [unit('Waves', 'mastered'), unit('Light')] },
  { kind: 'specialty', title: 'Optics', units: [unit('Lenses', 'mastered')] },
  { kind: 'specialty', title: 'Optics', units: [unit('Lasers')] },
]

test('the map lists what is open, what is searched for and what was chosen', () => {
  const listed = (filter: Partial<Parameters<typeof sectionsOfMap>[1]>) =>
    sectionsOfMap(curriculum, { query: '', expanded: new Set([0]), ...filter }).map(
      ({ place, hasHeader, masteredCount, units }) =>
        `${place}${hasHeader ? '#' : ''} ${masteredCount}: ${units.map(({ title }) => title)}`,
    )
  assert.deepEqual(listed({}), ['0# 1: Waves,Light', '1# 1: ', '2# 0: '])
  assert.deepEqual(listed({ expanded: new Set([2]) }), ['0# 1: ', '1# 1: ', '2# 0: Lasers'])
  assert.deepEqual(listed({ query: 'about L' }), ['0# 1: Light', '1# 1: Lenses', '2# 0: Lasers'])
  assert.deepEqual(listed({ place: 1 }), ['1 1: Lenses'])
  assert.deepEqual(listed({ place: 2, query: 'Waves' }), ['2 0: '])
})

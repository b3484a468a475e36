import { FeatureGuideError } from '../../protocol/errors.ts'
import * as calls from '../../protocol/feature_guides.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { fail } from '../runtime/answers.ts'
import type { Core } from '../runtime/core.ts'

const prefix = 'seenGuide '

/** Which guides the person has seen, and when. */
export function answerFeatureGuides({ answer, db }: Core): void {
  answer(calls.createBrowserFeatureGuides, () => Handle.standing('BrowserFeatureGuides'))
  answer(calls.markFeatureGuideSeen, ({ guideKey }) => {
    if (guideKey.trim() === '')
      fail(FeatureGuideError, FeatureGuideError.of.invalidInput({ field0: 'a guide without a key' }))
    const sql = 'INSERT OR IGNORE INTO installation (name, value) VALUES (?, ?)'
    db().run(sql, prefix + guideKey, String(Date.now()))
  })
  answer(calls.getSeenFeatureGuides, () =>
    db()
      .all<{ name: string; value: string }>('SELECT name, value FROM installation')
      .filter(({ name }) => name.startsWith(prefix))
      .map(({ name, value }) => ({ guideId: name.slice(prefix.length), seenAtMs: Number(value) })),
  )
}

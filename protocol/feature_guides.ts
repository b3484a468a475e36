import { FeatureGuideError } from './errors.ts'
import { handle, int64, list, newHandle, operation, record, text, type ValueOf } from './wire/wire.ts'

export const SeenFeatureGuide = record('SeenFeatureGuide', { guideId: text, seenAtMs: int64 })
export type SeenFeatureGuide = ValueOf<typeof SeenFeatureGuide>

const guides = handle('BrowserFeatureGuides')
const fails = FeatureGuideError

export const createBrowserFeatureGuides = operation(123, 'browserFeatureGuides.new', {
  gives: newHandle('BrowserFeatureGuides'),
})
export const markFeatureGuideSeen = operation(122, 'markFeatureGuideSeen', {
  takes: { guides, guideKey: text },
  fails,
})
export const getSeenFeatureGuides = operation(124, 'getSeenFeatureGuides', {
  takes: { guides },
  gives: list(SeenFeatureGuide),
  fails,
})

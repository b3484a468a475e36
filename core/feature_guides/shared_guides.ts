import { rowAccess, SharedRows } from '../sync/shared_rows.ts'
import { seenGuideFields } from './tables.ts'

/** Nobody is shown the same way around twice. */
export const sharedGuides = new SharedRows({
  kind: 'seen_guide',
  category: 'settings',
  screens: 'feature_guides',
  ...rowAccess({ table: 'seen_guide', key: 'key', fields: seenGuideFields }),
})

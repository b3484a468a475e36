import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

/** What lies over the page of a tab and shows the same document in another way. A feature adds its own. */
export const overPage = new FeatureDoor<'reader', ComponentType<{ readonly tabId: string }>>(['reader'])

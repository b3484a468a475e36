import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

/** What floats over the whole workspace, above its bars. A feature adds its own from its folder. */
export const sceneOverlays = new FeatureDoor<'pageFind' | 'feedbackButton', ComponentType>([
  'pageFind',
  'feedbackButton',
])

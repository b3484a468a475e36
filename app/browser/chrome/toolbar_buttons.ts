import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

/** Buttons of features in the desktop's toolbar, at the right of the address. */
export const toolbarButtons = new FeatureDoor<'extensions', ComponentType>(['extensions'])

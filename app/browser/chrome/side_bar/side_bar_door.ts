import type { ComponentType } from 'react'
import { FeatureDoor } from '../../../platform/feature_door.ts'

/** What stands in the side bar below the windows and groups. */
export const sideBarSections = new FeatureDoor<'cloudTabs', ComponentType>(['cloudTabs'])

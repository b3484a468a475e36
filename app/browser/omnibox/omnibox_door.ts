import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'

export interface BeforeTypingProps {
  /** Of the field that the panel belongs to. */
  readonly editor: OmniboxEditController
  readonly isCompact: boolean
}

/** What stands below an address field until something is typed. A feature adds it from its own folder. */
export const beforeTyping = new FeatureDoor<'favorites', ComponentType<BeforeTypingProps>>(['favorites'])

import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

interface OverPageProps {
  readonly tabId: string
  /** Small and inert, over the picture of the page. */
  readonly isOnCard?: boolean
}

/** What lies over the page of a tab and shows the same document in another way. A feature adds its own. */
export const overPage = new FeatureDoor<'reader', ComponentType<OverPageProps>>(['reader'])

import { atom, type Getter } from 'jotai'
import { FeatureDoor } from '../../../platform/feature_door.ts'

type Mark = 'news' | 'failure' | undefined

/** What makes the page menu's button bear a dot, for as long as it holds. */
export const pageMenuMarks = new FeatureDoor<'pageAdaptation', (get: Getter) => Mark>(['pageAdaptation'])

export const pageMenuMarkProvider = atom((get) => pageMenuMarks.get('pageAdaptation')?.(get))

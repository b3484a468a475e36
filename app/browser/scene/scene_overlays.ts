import { atom, type Getter } from 'jotai'
import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

/** What floats over the whole workspace, above its bars. A feature adds its own from its folder. */
export const sceneOverlays = new FeatureDoor<
  'agentAtWork' | 'pageAdaptation' | 'pageTranslation' | 'pageFind' | 'feedbackButton' | 'extensionInstalls',
  ComponentType
>(['agentAtWork', 'pageAdaptation', 'pageTranslation', 'pageFind', 'feedbackButton', 'extensionInstalls'])

/** Why nothing but what somebody has asked for floats over the workspace: they read, work on a page, or search. */
export const calmReasons = new FeatureDoor<
  'reader' | 'pageAdaptation' | 'tabSearch' | 'fullScreen',
  (get: Getter) => boolean
>(['reader', 'pageAdaptation', 'tabSearch', 'fullScreen'])

export const isCalmProvider = atom((get) => calmReasons.entries().some(([, holds]) => holds(get)))

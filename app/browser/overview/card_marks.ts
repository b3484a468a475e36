import { atom, type Getter } from 'jotai'
import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'

/** What features show on the cards of tabs, over the whole picture. */
export const cardMarks = new FeatureDoor<
  'agentClaim' | 'adaptation',
  ComponentType<{ readonly tabId: string }>
>(['agentClaim', 'adaptation'])

/** How much is under way in the AI workspace. */
export const agentTaskCounts = new FeatureDoor<'agentTasks', (get: Getter) => number>(['agentTasks'])

export const agentTaskCountProvider = atom((get) => agentTaskCounts.get('agentTasks')?.(get) ?? 0)

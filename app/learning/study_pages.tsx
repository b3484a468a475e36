import { lazy, type ReactNode, Suspense } from 'react'
import { pushPage } from '../design/routes/pages.ts'

/** The way from everywhere to a notebook's learning map and to its sections. */

export interface SectionPlace {
  readonly notebookId: string
  readonly sectionId: string
  /** Without it, the one that the person has come to. */
  readonly windowIndex?: number | undefined
  /** The card to begin with. */
  readonly blockId?: string | undefined
  /** That card alone, to see whether the section can be skipped. */
  readonly isPlacement?: boolean
}

const LearningMapScreen = lazy(async () => ({
  default: (await import('./map/LearningMapScreen.tsx')).LearningMapScreen,
}))
const SectionStudyScreen = lazy(async () => ({
  default: (await import('./study/SectionStudyScreen.tsx')).SectionStudyScreen,
}))
const OpenedSection = lazy(async () => ({
  default: (await import('./study/OpenedSection.tsx')).OpenedSection,
}))

export function learningMapPage(notebookId: string): ReactNode {
  return (
    <Suspense>
      <LearningMapScreen notebookId={notebookId} />
    </Suspense>
  )
}

/** Resolves when the person has left it. */
export async function openLearningMap(notebookId: string): Promise<void> {
  await pushPage(() => learningMapPage(notebookId))
}

export function sectionPage(place: SectionPlace): ReactNode {
  return (
    <Suspense>
      <SectionStudyScreen {...place} />
    </Suspense>
  )
}

export async function openSection(place: SectionPlace): Promise<void> {
  await pushPage(() => (
    <Suspense>
      <OpenedSection {...place} />
    </Suspense>
  ))
}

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
}

const NotebookPage = lazy(async () => ({
  default: (await import('./notebooks/NotebookPage.tsx')).NotebookPage,
}))
const SectionStudyScreen = lazy(async () => ({
  default: (await import('./study/SectionStudyScreen.tsx')).SectionStudyScreen,
}))

export function learningMapPage(notebookId: string): ReactNode {
  return (
    <Suspense>
      <NotebookPage notebookId={notebookId} />
    </Suspense>
  )
}

/** Resolves when the person has left it. */
export async function openLearningMap(notebookId: string): Promise<void> {
  await pushPage(() => learningMapPage(notebookId))
}

export async function openSection(place: SectionPlace): Promise<void> {
  await pushPage(() => (
    <Suspense>
      <SectionStudyScreen {...place} />
    </Suspense>
  ))
}

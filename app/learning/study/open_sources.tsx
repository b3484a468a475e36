import { lazy, Suspense } from 'react'
import { currentTranslations } from '../../l10n/l10n.ts'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import type { SectionKey } from '../learning_repository.ts'

const SourceComparisonView = lazy(async () => ({
  default: (await import('./SourceComparisonView.tsx')).SourceComparisonView,
}))

/** What a section teaches, beside the passages that it was made from. */
export function compareSources(section: SectionKey, sourceId?: string): Promise<void> {
  return showLearningSheet(() => ({
    title: currentTranslations().sectionStudy.compareSources,
    children: (
      <Suspense>
        <SourceComparisonView section={section} sourceId={sourceId} />
      </Suspense>
    ),
  }))
}

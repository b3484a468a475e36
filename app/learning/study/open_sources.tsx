import { lazy, Suspense } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import type { SectionKey } from '../learning_repository.ts'

const SourceComparisonView = lazy(async () => ({
  default: (await import('./SourceComparisonView.tsx')).SourceComparisonView,
}))

/** What a section teaches, beside the passages that it was made from. */
export function compareSources(section: SectionKey, sourceId?: string): Promise<void> {
  return showLearningSheet(() => ({
    title: pair('原件对照', 'Compare with sources'),
    children: (
      <Suspense>
        <SourceComparisonView section={section} sourceId={sourceId} />
      </Suspense>
    ),
  }))
}

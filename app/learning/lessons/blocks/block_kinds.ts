import type { BlockKind, BlockTag } from './block_kind.ts'
import { diagnosticMcq, stepBugSpotter } from './choice_blocks.tsx'
import { interactiveExplainer } from './Explainer.tsx'
import { flashcardRecall } from './Flashcard.tsx'
import { microOpenProbe } from './OpenProbe.tsx'
import { minimalPairGallery } from './PairGallery.tsx'
import { intensiveReading, microClarifier, sectionBrief } from './reading_blocks.tsx'
import { tokenBankCloze } from './TokenBankCloze.tsx'
import { fadedWorkedExample } from './WorkedExample.tsx'

const kinds = {
  sectionBrief,
  intensiveReading,
  fadedWorkedExample,
  minimalPairGallery,
  interactiveExplainer,
  diagnosticMcq,
  tokenBankCloze,
  stepBugSpotter,
  flashcardRecall,
  microOpenProbe,
  microClarifier,
}

/** A draft is only ever given back to the kind that it came from. */
export function kindOf(tag: BlockTag): BlockKind<BlockTag, object> {
  return kinds[tag] as unknown as BlockKind<BlockTag, object>
}

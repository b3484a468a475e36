import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { TintCard } from './block_parts.tsx'
import styles from './PairGallery.module.css'

interface PairGalleryDraft {
  readonly selected: number
}

export const minimalPairGallery: BlockKind<'minimalPairGallery', PairGalleryDraft> = {
  start: () => ({ selected: 0 }),
  View: PairGallery,
}

/** Two cases that differ in one thing, several times. */
function PairGallery({
  content: { labelA, labelB, pairs },
  draft: { selected },
  change,
  record,
}: BlockViewProps<'minimalPairGallery', PairGalleryDraft>) {
  const shown = pairs[selected] ?? pairs[0]
  if (!shown) return undefined
  return (
    <>
      {pairs.length > 1 && (
        <SegmentedTabStrip
          wraps
          segments={pairs.map(({ pivot }) => ({ label: pivot }))}
          selectedIndex={selected}
          onChanged={(pair) => {
            record('inspectPair', { pair })
            change({ selected: pair })
          }}
        />
      )}
      <TintCard tint="lavender" text={shown.pivot} />
      <div className={styles.width}>
        <div className={styles.cases}>
          <TintCard tint="sage" title={labelA} text={shown.caseA} />
          <TintCard tint="ochre" title={labelB} text={shown.caseB} />
        </div>
      </div>
      <TintCard tint="sage" text={shown.takeaway} />
    </>
  )
}

import { useMemo } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { readSurface, type SurfaceValue } from '../surfaces/read_surface.ts'
import { SurfaceView } from '../surfaces/SurfaceView.tsx'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { BridgeLine, SerifTitle, TintCard } from './block_parts.tsx'

interface ExplainerDraft {
  /** What the person has changed, by path. */
  readonly values: readonly (readonly [path: string, value: SurfaceValue])[]
}

export const interactiveExplainer: BlockKind<'interactiveExplainer', ExplainerDraft> = {
  start: () => ({ values: [] }),
  View: Explainer,
}

function Explainer({
  content: { title, diagram, takeaway },
  draft,
  change,
  record,
}: BlockViewProps<'interactiveExplainer', ExplainerDraft>) {
  const texts = useTexts().sectionStudy
  const surface = useMemo(() => readSurface(diagram), [diagram])
  const values = useMemo(
    () => new Map([...(surface?.values ?? []), ...draft.values]),
    [surface, draft.values],
  )
  return (
    <>
      <SerifTitle text={title} />
      {surface ? (
        <SurfaceView
          surface={surface}
          values={values}
          onChanged={(path, value) => {
            record('a2uiInteract', { path, value })
            change({ values: [...new Map(draft.values).set(path, value)] })
          }}
        />
      ) : (
        <BridgeLine text={texts.explainerBroken} />
      )}
      <TintCard tint="sage" text={takeaway} />
    </>
  )
}

import { useMemo } from 'react'
import { pair } from '../../../l10n/l10n.ts'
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
        <BridgeLine
          text={pair('这里的互动讲解无法显示。', 'The explainer that belongs here can’t be shown.')}
        />
      )}
      <TintCard tint="sage" text={takeaway} />
    </>
  )
}

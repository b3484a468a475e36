import { lazy, Suspense } from 'react'
import type { WebpageAdaptationEntry } from './adaptation_entry.ts'

const load = () => import('./AdaptationBody.tsx')
const Body = lazy(async () => ({ default: (await load()).AdaptationBody }))

/** With all that a conversation needs, so it is loaded when somebody first opens the workbench. */
export function AdaptationContent({ entry }: { readonly entry: WebpageAdaptationEntry }) {
  return (
    <Suspense>
      <Body entry={entry} />
    </Suspense>
  )
}

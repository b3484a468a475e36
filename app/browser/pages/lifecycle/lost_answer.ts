import type { LeftPage } from './left_pages.ts'

/** What has come for a step of a tab whose page is loaded anew. */
interface ReloadedStep {
  /** In the tab's history. */
  readonly place: number | undefined
  /** What the tab has kept of it. */
  readonly page: LeftPage | undefined
  /** It has the address of the step before it. */
  readonly isStepBefore: boolean
  /** The server has answered with an error. */
  readonly isRefused: boolean
  /** All other steps of the tab. */
  readonly left: readonly LeftPage[]
}

/**
 * What has answered to a form can only be asked for without it. A server that wants what was sent refuses, or shows the form
 * as if nothing had ever been sent. Answers the page that is gone then.
 */
export function findLostAnswer({
  place,
  page,
  isStepBefore,
  isRefused,
  left,
}: ReloadedStep): LeftPage | undefined {
  const wanted = page ?? (isStepBefore ? left.find((each) => each.place === place) : undefined)
  return wanted?.isAnswer && (isStepBefore || isRefused) ? wanted : undefined
}

import { cutReport } from '../../protocol/page_lengths.ts'
import type { PageReports } from '../../protocol/page_reports.ts'
import type { PageWorld } from '../../protocol/page_world.ts'

/** The way from a frame to the browser. The engine puts it there before any script of ours runs. */
export const world = (globalThis as unknown as { vexlan: PageWorld }).vexlan

export function report<N extends keyof PageReports>(name: N, value: PageReports[N]): void {
  const cut = cutReport(name, value)
  if (cut !== undefined) world.send(name, cut)
}

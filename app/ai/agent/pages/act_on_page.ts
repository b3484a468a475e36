import type {
  AgentPageActResult,
  AgentPageActWish,
  AgentPageTarget,
  AgentPageView,
} from '../../../../protocol/agent_pages.ts'
import { attend } from './attended_tab.ts'
import { describeChanges } from './describe_changes.ts'
import { noteLastStep } from './last_steps.ts'
import { agentTab, viewTab } from './look_at_page.ts'
import { PageSteps, StepRefused } from './page_steps.ts'

/** As long as the core may take to end what the person has broken off. */
const coreDelayMs = 5000

/** One step after the other. What comes after one that fails is not done. */
export async function actOnAgentPage(
  { tabId, steps, sites }: AgentPageActWish,
  signal: AbortSignal,
): Promise<AgentPageActResult> {
  const tab = await agentTab(tabId)
  const attended = attend(tab)
  const before = (attended.dialog && attended.viewBeforeDialog) ?? (await viewTab(tab))
  attended.wantedWindows = 0
  attended.work = { sites }
  const work = new PageSteps(attended, before, AbortSignal.any([signal, attended.taken]))
  const pressed: string[] = []
  let done = 0
  let refused: StepRefused | undefined
  try {
    for (const step of steps) {
      const label = step.kind === 'press' ? labelIn(work.view, step.target) : undefined
      await work.take(step)
      if (label !== undefined) pressed.push(label)
      done++
    }
  } catch (error) {
    // The core says what becomes of a run whose tab the person has taken.
    if (attended.taken.aborted) await untilAborted(signal)
    if (!(error instanceof StepRefused)) throw error
    refused = error
    const step = steps[done]
    if (error.told.needs?.kind === 'lastStep' && step?.kind === 'press' && typeof step.target === 'string')
      noteLastStep(tabId, step.target)
  } finally {
    attended.work = undefined
  }
  const view = refused ? await viewTab(tab) : work.view
  const { openedTabIds, refusals } = attended
  // What comes of these steps after all belongs to the next answer.
  attended.openedTabIds = []
  attended.refusals = []
  return {
    done,
    pressed,
    ...refused?.told,
    changes: describeChanges(before, view, {
      refusals,
      hasUsedKeys: steps.some(({ kind }) => kind === 'keys'),
    }),
    openedTabIds,
    view,
  }
}

/** Lines end with a reference, such as `button "Reply" [d1e4]`. */
function labelIn({ content }: AgentPageView, target: AgentPageTarget): string {
  const line = content.split('\n').find((each) => each.endsWith(`[${target}]`))
  return /"(.*?)"/.exec(line ?? '')?.[1] ?? ''
}

async function untilAborted(signal: AbortSignal): Promise<void> {
  await new Promise((resolve) => {
    signal.addEventListener('abort', resolve)
    setTimeout(resolve, signal.aborted ? 0 : coreDelayMs)
  })
  throw new Error('the person has taken the tab over')
}

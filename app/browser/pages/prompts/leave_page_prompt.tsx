import type { JsConfirmResponse } from '../../../../protocol/web_view/web_view.ts'
import { isGlassModalOpen, showGlassModal } from '../../../design/overlays/overlay_stack.ts'
import { pair } from '../../../l10n/l10n.ts'
import { AskingSite, PagePrompt } from './PagePrompt.tsx'
import type { PageQuestion } from './page_question.ts'

export interface HeldPage {
  /** By its host, or the name of whose page it is. */
  readonly site: string
  readonly title: string | undefined
}

interface LeavePromptProps {
  readonly title: string
  /** Named where they may not be in sight. */
  readonly pages?: readonly HeldPage[]
  readonly onAnswer: (isLeaving: boolean) => void
}

function LeavePrompt({ title, pages = [], onAnswer }: LeavePromptProps) {
  return (
    <PagePrompt
      testId="browser-leave-page-dialog"
      title={title}
      refuse={{
        label: pair('留在此页', 'Stay'),
        testId: 'browser-leave-page-stay',
        onPressed: () => onAnswer(false),
      }}
      accept={{
        label: pair('离开', 'Leave'),
        testId: 'browser-leave-page-leave',
        isDestructive: true,
        onPressed: () => onAnswer(true),
      }}
    >
      {pages.map((page) => (
        <AskingSite key={`${page.site} ${page.title}`} host={page.site} title={page.title} />
      ))}
      <p>{pair('你所做的更改可能不会保存。', 'Changes that you made may not be saved.')}</p>
    </PagePrompt>
  )
}

const leaveOne = () => pair('离开此网页？', 'Leave This Page?')

/** A page with something unsaved asks before it is left. It stays unless the person wants to go. */
export async function askToLeavePage(question: PageQuestion): Promise<JsConfirmResponse> {
  const isLeaving = await question.ask<boolean>(({ close }) => (
    <LeavePrompt title={leaveOne()} onAnswer={close} />
  ))
  return { action: isLeaving ? 'CONFIRM' : 'CANCEL' }
}

/** For one that no live page shows: the person looks at it. */
export async function askToLeaveOwnPage(): Promise<boolean> {
  const isLeaving = await showGlassModal<boolean>(({ close }) => (
    <LeavePrompt title={leaveOne()} onAnswer={close} />
  ))
  return isLeaving ?? false
}

const closingId = {}
const mostNamed = 5

/** For pages that go with their tabs: one question for all of them, and one at a time. */
export async function askToClosePages(pages: readonly HeldPage[]): Promise<boolean> {
  if (isGlassModalOpen(closingId)) return false
  const { length: count } = pages
  const title = () => (count === 1 ? leaveOne() : pair(`离开 ${count} 个网页？`, `Leave ${count} Pages?`))
  const named = new Map(pages.map((page) => [`${page.site} ${page.title}`, page]))
  const isLeaving = await showGlassModal<boolean>(
    ({ close }) => (
      <LeavePrompt title={title()} pages={[...named.values()].slice(0, mostNamed)} onAnswer={close} />
    ),
    { id: closingId },
  )
  return isLeaving ?? false
}

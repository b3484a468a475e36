import type { JsConfirmResponse } from '../../../../protocol/web_view/web_view.ts'
import { pair } from '../../../l10n/l10n.ts'
import { PagePrompt } from './PagePrompt.tsx'
import type { PageQuestion } from './page_question.ts'

/** A page with something unsaved asks before it is left. It stays unless the person wants to go. */
export async function askToLeavePage(question: PageQuestion): Promise<JsConfirmResponse> {
  const isLeaving = await question.ask<boolean>(({ close }) => (
    <PagePrompt
      testId="browser-leave-page-dialog"
      title={pair('离开此网页？', 'Leave This Page?')}
      refuse={{
        label: pair('留在此页', 'Stay'),
        testId: 'browser-leave-page-stay',
        onPressed: () => close(false),
      }}
      accept={{
        label: pair('离开', 'Leave'),
        testId: 'browser-leave-page-leave',
        isDestructive: true,
        onPressed: () => close(true),
      }}
    >
      {pair('你所做的更改可能不会保存。', 'Changes that you made may not be saved.')}
    </PagePrompt>
  ))
  return { action: isLeaving ? 'CONFIRM' : 'CANCEL' }
}

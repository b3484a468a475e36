import { pair } from '../../../l10n/l10n.ts'
import { AskingSite, PagePrompt } from './PagePrompt.tsx'
import type { PageQuestion } from './page_question.ts'

/** Answers whether the person has had enough of a page that does not respond. */
export async function askToEndPage(question: PageQuestion): Promise<boolean> {
  const isEnding = await question.ask<boolean>(({ close }) => (
    <PagePrompt
      testId="browser-hung-page-dialog"
      title={pair('网页没有响应', 'Page Not Responding')}
      refuse={{
        label: pair('结束网页', 'End Page'),
        testId: 'browser-hung-page-end',
        onPressed: () => close(true),
      }}
      accept={{
        label: pair('继续等待', 'Wait'),
        testId: 'browser-hung-page-wait',
        onPressed: () => close(false),
      }}
    >
      <AskingSite host={question.pageHost} />
      <p>
        {pair(
          '你可以等待它恢复响应，或结束此网页。',
          'You can wait until it responds again, or end the page.',
        )}
      </p>
    </PagePrompt>
  ))
  return isEnding ?? false
}

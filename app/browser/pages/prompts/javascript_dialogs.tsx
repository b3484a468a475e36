import { useState } from 'react'
import type {
  JsAlertRequest,
  JsAlertResponse,
  JsConfirmResponse,
  JsPromptRequest,
  JsPromptResponse,
} from '../../../../protocol/web_view/web_view.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { AskingSite, PagePrompt, PageText, PromptField } from './PagePrompt.tsx'
import { hostOf, type PageQuestion } from './page_question.ts'

interface DialogProps {
  readonly kind: 'alert' | 'confirm' | 'prompt'
  readonly host: string
  readonly request: JsPromptRequest
  /** With the text entered; with none when the person declines. */
  readonly onAnswer: (text?: string) => void
}

function JavaScriptDialog({ kind, host, request, onAnswer }: DialogProps) {
  const texts = useTexts().browser.workspace.webPrompt
  const [value, setValue] = useState(request.defaultValue ?? '')
  const accept = () => onAnswer(value)
  const cancel = {
    label: texts.cancel,
    testId: `browser-web-${kind}-cancel`,
    onPressed: () => onAnswer(undefined),
  }
  return (
    <PagePrompt
      testId={`browser-web-${kind}-dialog`}
      title={texts[`${kind}Title`]}
      accept={{ label: texts.confirm, testId: `browser-web-${kind}-accept`, onPressed: accept }}
      {...(kind !== 'alert' && { refuse: cancel })}
    >
      <AskingSite host={host} />
      <PageText>{request.message?.trim() || texts.emptyMessage}</PageText>
      {kind === 'prompt' && (
        <PromptField
          value={value}
          onChanged={setValue}
          onSubmit={accept}
          aria-label={texts.promptTitle}
          data-autofocus
          data-testid="browser-web-prompt-input"
          onFocus={({ target }) => {
            // Whoever comes back to what they have entered goes on there.
            if (target.value === request.defaultValue) target.select()
          }}
        />
      )}
    </PagePrompt>
  )
}

function show(
  question: PageQuestion,
  kind: DialogProps['kind'],
  request: JsPromptRequest,
): Promise<string | undefined> {
  // A frame without an address of its own speaks for the page that has made it.
  const host = hostOf(request.url) ?? question.pageHost
  return question.ask<string>(
    ({ close }) => <JavaScriptDialog kind={kind} host={host} request={request} onAnswer={close} />,
    { dismissible: false },
  )
}

export async function showAlert(question: PageQuestion, request: JsAlertRequest): Promise<JsAlertResponse> {
  await show(question, 'alert', request)
  return { action: 'CONFIRM' }
}

export async function showConfirm(
  question: PageQuestion,
  request: JsAlertRequest,
): Promise<JsConfirmResponse> {
  const answer = await show(question, 'confirm', request)
  return { action: answer === undefined ? 'CANCEL' : 'CONFIRM' }
}

export async function showPrompt(
  question: PageQuestion,
  request: JsPromptRequest,
): Promise<JsPromptResponse> {
  const value = await show(question, 'prompt', request)
  return value === undefined ? { action: 'CANCEL' } : { action: 'CONFIRM', value }
}

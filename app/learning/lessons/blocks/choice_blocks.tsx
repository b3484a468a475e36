import { BlockAnswer } from '../../../../protocol/learning/blocks.ts'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { BridgeLine, ChoiceRows, SerifTitle } from './block_parts.tsx'

interface ChoiceDraft {
  readonly selected?: number
}

const start = (): ChoiceDraft => ({})

export const diagnosticMcq: BlockKind<'diagnosticMcq', ChoiceDraft> = {
  start,
  answer: ({ selected }) => (selected === undefined ? undefined : BlockAnswer.of.diagnosticMcq({ selected })),
  View: DiagnosticQuestion,
}

export const stepBugSpotter: BlockKind<'stepBugSpotter', ChoiceDraft> = {
  start,
  answer: ({ selected }) =>
    selected === undefined ? undefined : BlockAnswer.of.stepBugSpotter({ selectedStep: selected }),
  View: StepBugSpotter,
}

function DiagnosticQuestion({
  content: { prompt, options },
  draft,
  change,
  record,
  isLocked,
  outcome,
}: BlockViewProps<'diagnosticMcq', ChoiceDraft>) {
  // A question that is asked once more begins with what was wrong about the last answer.
  const lines = prompt.split('\n')
  const question = lines.pop() ?? ''
  return (
    <>
      {lines.length > 0 && <BridgeLine text={lines.join(' ')} />}
      <SerifTitle text={question} />
      <ChoiceRows
        choices={options}
        badge={(at) => String.fromCharCode(65 + at)}
        selected={draft.selected}
        isLocked={isLocked}
        outcome={outcome}
        onSelected={(id) => {
          record('selectOption', { id })
          change({ selected: id })
        }}
      />
    </>
  )
}

/** One of the steps is wrong. */
function StepBugSpotter({
  content: { prompt, steps },
  draft,
  change,
  record,
  isLocked,
  outcome,
}: BlockViewProps<'stepBugSpotter', ChoiceDraft>) {
  return (
    <>
      <SerifTitle text={prompt} />
      <ChoiceRows
        choices={steps}
        badge={(at) => `${at + 1}`}
        selected={draft.selected}
        isLocked={isLocked}
        outcome={outcome}
        onSelected={(id) => {
          record('selectStep', { id })
          change({ selected: id })
        }}
      />
    </>
  )
}

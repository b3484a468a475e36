import { BlockAnswer } from '../../../../protocol/learning/blocks.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { countLetters } from '../../../l10n/letters.ts'
import { LessonAnswerField } from '../../kit/LessonAnswerField.tsx'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { BridgeLine, SerifTitle } from './block_parts.tsx'
import styles from './OpenProbe.module.css'

interface OpenProbeDraft {
  readonly text: string
}

export const microOpenProbe: BlockKind<'microOpenProbe', OpenProbeDraft> = {
  start: () => ({ text: '' }),
  answer: ({ text }) => (text.trim() === '' ? undefined : BlockAnswer.of.microOpenProbe({ text })),
  View: OpenProbe,
}

function OpenProbe({
  content: { prompt, guidanceHint },
  draft: { text },
  change,
  isLocked,
}: BlockViewProps<'microOpenProbe', OpenProbeDraft>) {
  const texts = useTexts().sectionStudy
  const count = countLetters(text)
  return (
    <>
      <SerifTitle text={prompt} />
      <BridgeLine text={guidanceHint} />
      <div>
        <LessonAnswerField
          initialText={text}
          placeholder={texts.ownWords}
          isLocked={isLocked}
          minLines={3}
          maxLines={6}
          onChanged={(written) => change({ text: written })}
          data-testid="card-answer"
        />
        <p className={styles.count}>{texts.characterCount({ count })}</p>
      </div>
    </>
  )
}

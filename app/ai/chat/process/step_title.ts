import { lettersOf } from '../../../l10n/letters.ts'

interface StepTitle {
  readonly title: string | undefined
  readonly body: string
}

/** What a model calls its own thought: a heading, a bold line or, of a finished one, the first sentence. */
export function extractStepTitle(text: string, allowsSentence: boolean): StepTitle {
  const trimmed = text.trim()
  const [firstLine = '', ...others] = trimmed.split('\n')
  const rest = others.join('\n').trim()
  if (others.length > 0 || allowsSentence) {
    const heading = /^(?:#{1,6}\s+(.+?)\s*#*|\*\*(.+?)\*\*|__(.+?)__)$/.exec(firstLine.trim())
    const title = heading?.slice(1).find(Boolean)
    if (title) return { title, body: rest }
  }
  if (allowsSentence) {
    const plain = firstLine.replaceAll(/[*_`#>~]/g, '')
    const sentence = /^(.+?)(?:[。！？!?；;]|\.(?=\s|$)|$)/.exec(plain)
    const title = sentence?.[1]
    if (title) return { title, body: others.length === 0 && sentence[0] === plain ? '' : trimmed }
  }
  return { title: undefined, body: trimmed }
}

const previewLength = 160

/** The end of a thought, for the few lines that follow it. */
export function condenseReasoningText(text: string): string {
  const plain = text
    // What comes before could never be seen.
    .slice(-previewLength * 12)
    .replaceAll(/[*_`#>~]/g, '')
    .replaceAll(/\s*\n\s*/g, ' ')
    .trim()
  return [...lettersOf(plain)].slice(-previewLength).join('')
}

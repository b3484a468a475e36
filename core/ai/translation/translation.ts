import { type ReaderLanguage, TranslationNews, translateTexts } from '../../../protocol/page_translation.ts'
import type { Core } from '../../runtime/core.ts'
import { askModel } from '../providers/ask_model.ts'
import { isAiEnabled, type ModelChoice } from '../providers/providers.ts'
import { failureOf, RunFailureError } from '../runner/run_failure.ts'
import { AnsweredTexts } from './answered_texts.ts'
import { instructionsFor, translatorAgentId } from './translator.ts'

interface Wish {
  readonly language: ReaderLanguage
  readonly title: string
  readonly texts: readonly string[]
}

export function answerTranslation(
  core: Core,
  choiceOf: (agentId: string) => Promise<ModelChoice | undefined>,
): void {
  core.answerStream(translateTexts, (wish, { item, end }) => {
    const ending = new AbortController()
    const translate = async () => {
      try {
        if (!isAiEnabled(core.options.supportFolder)) throw new RunFailureError('declaration', 'AI is off')
        const choice = await choiceOf(translatorAgentId)
        if (!choice) throw new RunFailureError('declaration', 'no model is set up')
        for await (const [number, text] of translations(wish, choice, ending.signal))
          item(TranslationNews.of.translated({ index: number - 1, text }))
      } catch (error) {
        if (ending.signal.aborted) return
        const known = failureOf(error)
        if (!known) core.faults.record(error, { kind: 'error', operation: translateTexts.name })
        item(TranslationNews.of.failed({ code: known?.code ?? 'internal' }))
      }
      end()
    }
    void translate()
    return () => ending.abort()
  })
}

async function* translations(
  { language, title, texts }: Wish,
  { connection, model }: ModelChoice,
  signal: AbortSignal,
): AsyncGenerator<readonly [number: number, text: string]> {
  const marked = texts.map((text, index) => `<t${index + 1}>${text}</t${index + 1}>`).join('\n')
  const answer = askModel({
    connection,
    model: model.providerModel,
    prompt: [
      { role: 'system', content: instructionsFor(language) },
      { role: 'user', content: [{ type: 'text', text: `From the page "${title}":\n\n${marked}` }] },
    ],
    maxOutputTokens: model.maxOutputTokens === undefined ? undefined : Number(model.maxOutputTokens),
    temperature: model.temperature,
    signal,
  })
  const answered = new AnsweredTexts()
  for await (const part of answer) if (part.type === 'text-delta') yield* answered.take(part.delta)
}

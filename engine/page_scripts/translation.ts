import type { ReaderLanguage, TranslationReports, Translations } from '../../protocol/page_translation.ts'
import { offerTranslation } from './original_text.ts'
import { lendPressedLabel, originalLabelOf } from './translation/labels.ts'
import { PageTranslator } from './translation/page_translator.ts'
import { originalOf } from './translation/texts.ts'
import { world } from './world.ts'

/** Put into a page only when somebody wants it translated. */
function tell<N extends keyof TranslationReports>(name: N, value: TranslationReports[N]): void {
  world.send(name, value)
}

const translator = new PageTranslator({
  ask: (batch, title, texts) => tell('textsToTranslate', { batch, title, texts }),
  tellProgress: (progress) => tell('translationProgress', progress),
  tellSpent: () => tell('translationLettersSpent', null),
})

offerTranslation({ originalOf, originalLabelOf, want: (text) => translator.want(text) })
world.answer('beginTranslation', (language) => translator.begin(language as ReaderLanguage))
world.answer('takeTranslations', (translations) => translator.take(translations as Translations))
world.answer('isTranslationWhole', () => translator.lookAgain())
world.answer('showOriginal', () => translator.showOriginal())
for (const type of ['click', 'submit']) addEventListener(type, lendPressedLabel, true)
// A page that is left may come back as it was.
addEventListener('pagehide', () => translator.showOriginal())

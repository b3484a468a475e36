import { AgentFailureCode } from './errors.ts'
import {
  bool,
  channelMethods,
  enumeration,
  int32,
  int64,
  list,
  record,
  streamOperation,
  text,
  union,
  type ValueOf,
} from './wire/wire.ts'

/** Into which pages are put: a language alone, such as `en`. */
export type ReaderLanguage = string

/** What has come of the press. */
export const TranslationStart = enumeration('TranslationStart', [
  'begun',
  /** All of it is in the reader's language. */
  'readable',
  /** The page asks not to be translated. */
  'refused',
  'empty',
])
export type TranslationStart = ValueOf<typeof TranslationStart>

export const TranslationBeginning = record('TranslationBeginning', {
  start: TranslationStart,
  /** The frames that are being translated, the main one included. */
  frameIds: list(text),
  /** In sight there is a PDF, whose words stay as they are. */
  hasPdf: bool,
})
export type TranslationBeginning = ValueOf<typeof TranslationBeginning>

const method = channelMethods('net.vexlan.browser/page_translation')
const ofView = record('TranslatedView', { viewId: int64 })

/** From the window to the engine. The script in each frame then speaks with the window, in the messages below. */
export const pageTranslationCommands = {
  /** Also to go on after a failure, or when the letters are used up. */
  begin: method('begin', {
    takes: record('BegunTranslation', { viewId: int64, language: text }),
    gives: TranslationBeginning,
  }),
  /** Whether nothing is left to be translated, also of what the page shows only now. */
  isWhole: method('isWhole', { takes: ofView, gives: bool }),
  showOriginal: method('showOriginal', { takes: ofView }),
}

/** What the script in a frame tells the window. */
export interface TranslationReports {
  /** Answered by `takeTranslations`. */
  readonly textsToTranslate: TextsToTranslate
  readonly translationProgress: TranslationProgress
  readonly translationLettersSpent: null
}

/** `begun` while something in sight is still to come, `inSight` while the rest is. More may follow after `whole`. */
export type TranslationProgress = 'begun' | 'inSight' | 'whole'

export interface TextsToTranslate {
  readonly batch: number
  /** The title of the document. */
  readonly title: string
  readonly texts: readonly string[]
}

/** What the window tells it: each text as soon as it is there. */
export interface Translations {
  readonly batch: number
  readonly texts: readonly (readonly [index: number, text: string])[]
  readonly end?: 'done' | 'failed'
}

export const TranslationNews = union('TranslationNews', {
  translated: { index: int32, text },
  failed: { code: AgentFailureCode },
})
export type TranslationNews = ValueOf<typeof TranslationNews>

/**
 * Has the model put texts into a language; nothing of it is stored. Marks such as `<m1>` stay in them. Some may be left
 * out. The stream ends with the last one, and the request ends with the stream.
 */
export const translateTexts = streamOperation(1180, 'translation.translateTexts', {
  takes: { language: text, title: text, texts: list(text) },
  item: TranslationNews,
})

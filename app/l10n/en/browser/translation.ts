import type { Texts } from '../../zh.ts'

export const translation: Texts['browser']['translation'] = {
  title: 'Vexlan Translate',
  english: 'English',
  detected: 'Detected',
  simplifiedChinese: 'Simplified Chinese',
  copy: 'Copy',
  share: 'Share',
  search: 'Search',
  vocabulary: 'Add to Vocabulary',
  aiDetails: 'AI Details',
  britishPronunciation: 'UK /kən’tɪnjuəm/',
  americanPronunciation: 'US /kən’tɪnjuəm/',
  dictionaryDefinitions: 'Dictionary Definitions',
  continuumDefinition:
    'A continuous sequence whose neighboring parts are similar but whose ends are very different.',
  plural: 'Plural',
}

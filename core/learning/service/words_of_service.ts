import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'

/** What the service says of a notebook, in the notebook's language. */
interface WordsOfService {
  readonly ownMaterial: string
  readonly specialty: (subject: string) => string
  readonly edition: (number: number) => string
  readonly licenseOfBook: string
  readonly licenseOfOwn: string
  readonly page: (number: number) => string
  readonly slide: (number: number) => string
  readonly separator: string
}

const chinese: WordsOfService = {
  ownMaterial: '我的资料',
  specialty: (subject) => `${subject}专精`,
  edition: (number) => `第 ${number} 版`,
  licenseOfBook: '原创教学材料，供学习对照',
  licenseOfOwn: '来自个人资料，供学习对照',
  page: (number) => `第 ${number} 页`,
  slide: (number) => `第 ${number} 张投影片`,
  separator: '；',
}

const english: WordsOfService = {
  ownMaterial: 'My material',
  specialty: (subject) => `${subject}: going deeper`,
  edition: (number) => `Edition ${number}`,
  licenseOfBook: 'Original teaching material, to compare with while you learn',
  licenseOfOwn: 'From personal material, to compare with while you learn',
  page: (number) => `Page ${number}`,
  slide: (number) => `Slide ${number}`,
  separator: '; ',
}

export const wordsOfService = (language: LearningLanguage) => (language === 'en' ? english : chinese)

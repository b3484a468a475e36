import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'

/** What the rules add to a card. */
interface WordsOfBlocks {
  readonly step: (number: number) => string
  readonly firstStep: string
  readonly nextStep: string
  readonly lastStep: string
  readonly caseA: string
  readonly caseB: string
  readonly guidanceHint: string
  readonly clozeExplanation: string
  /** The gaps are in sentences of a text. */
  readonly gapExplanation: string
  readonly recallExplanation: string
  readonly probeExplanation: (missing: readonly string[]) => string
  readonly check: (title: string) => string
  readonly decideAgain: string
  readonly listed: (points: readonly string[]) => string
  readonly rule: (points: readonly string[], rule: string) => string
  readonly matchPairs: string
  readonly orderSteps: string
  /** After the beginning of a text. */
  readonly goOn: (beginning: string) => string
  readonly doSteps: string
}

const chinese: WordsOfBlocks = {
  step: (number) => `第 ${number} 步`,
  firstStep: '先做什么？',
  nextStep: '接着做什么？',
  lastStep: '最后做什么？',
  caseA: '情境甲',
  caseB: '情境乙',
  guidanceHint: '说明判断依据，再解释适用边界。',
  clozeExplanation: '依照因果和先后关系重新组织词元。',
  gapExplanation: '看清空格前后说了什么，再重新选词。',
  recallExplanation: '先用线索重建要点，再对照原文核验。',
  probeExplanation: (missing) => `补充${missing.join('、')}的证据和条件。`,
  check: (title) => `核对${title}`,
  decideAgain: '重新判断：',
  listed: (points) => points.join('、'),
  rule: (points, rule) => `${points.join('；')}。${rule}`,
  matchPairs: '每组对比说明了哪条道理？',
  orderSteps: '先做什么，后做什么？',
  goOn: (beginning) => `“${beginning}”之后还说了什么？`,
  doSteps: '自己一步一步做完，再对照参考过程。',
}

const english: WordsOfBlocks = {
  step: (number) => `Step ${number}`,
  firstStep: 'What comes first?',
  nextStep: 'What comes next?',
  lastStep: 'What comes last?',
  caseA: 'Case A',
  caseB: 'Case B',
  guidanceHint: 'Say what you base it on, then where it stops being true.',
  clozeExplanation: 'Put the words in order again by cause and by what comes first.',
  gapExplanation: 'Look at what stands before and after each gap, then choose again.',
  recallExplanation: 'Rebuild the points from the cue first, then compare them with the text.',
  probeExplanation: (missing) => `Add evidence and conditions for ${missing.join(', ')}.`,
  check: (title) => `Check: ${title}`,
  decideAgain: 'Decide again: ',
  listed: (points) => points.join(', '),
  rule: (points, rule) => `${points.join('; ')}. ${rule}`,
  matchPairs: 'Which rule does each contrast show?',
  orderSteps: 'What comes first, and what follows?',
  goOn: (beginning) => `“${beginning}”: what does the text say after that?`,
  doSteps: 'Work it out step by step, then compare with the reference.',
}

export const wordsOfBlocks = (language: LearningLanguage) => (language === 'en' ? english : chinese)

/** The step is the answer to it: any other question about the card would get none. */
export function questionOfStep(at: number, count: number, language: LearningLanguage): string {
  const { firstStep, nextStep, lastStep } = wordsOfBlocks(language)
  if (at === 0) return firstStep
  return at === count - 1 ? lastStep : nextStep
}

import { z } from 'zod'
import type { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import { Diagram } from '../../../protocol/learning/diagram.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { parseJson } from '../../runtime/parse_json.ts'
import { wordsOfBlocks } from '../judging/words_of_blocks.ts'
import type { Form, Question } from './ask_for.ts'
import type { Listed } from './path_questions.ts'

const words = z.string().trim().min(1)

const writeLesson = {
  name: 'writeLesson',
  description: 'Writes what a person reads before practising.',
  input: z.object({
    lessonText: words.describe(
      'The lesson in Markdown, 400 to 900 words: every concept explained from the ground up, with an example each. Begin with the thing itself, no greeting, no title.',
    ),
    bridge: words.describe('One sentence that links it to what the person knows already'),
    hookQuestion: words.describe('The question that the lesson answers, in everyday words'),
    explanation: z
      .array(words)
      .min(1)
      .describe(
        'For each concept, in order, one short paragraph of plain text: the heart of it. They stand under the names of the concepts',
      ),
    formula: z.string().describe('The relation in one line. Empty if there is none'),
    isFormulaLatex: z.boolean().describe('False for plain Unicode text'),
    table: z
      .array(z.array(z.string()))
      .describe('A small table from the material, its header first. Empty if none helps'),
    code: z.string().describe('A short listing, if the material is about code. Else empty'),
    codeLanguage: z.string().describe('Empty without a listing'),
    explainer: z
      .string()
      .describe(
        `A small interactive picture of the idea, as JSON: a tree of components. {"type":"Column","children":[…]} and Row hold others, {"type":"Card","child":…} one. {"type":"Text","text":"…"}. {"type":"FlowStepList","steps":[{"label":"…"}]}. {"type":"SplitCompare","left":{"title":"…","body":"…"},"right":{…}}. {"type":"ComparisonChart","title":"…","series":[{"label":"…","value":3}]}. {"type":"HierarchyStack","levels":[{"label":"…"}]}. {"type":"ChoiceTabs","data_path":{"@path":"/view"},"options":[{"value":"a","label":"…"}]} with {"type":"ConditionalPanel","data_path":{"@path":"/view"},"equals":"a","child":…}. {"type":"Slider","data_path":{"@path":"/n"},"label":"…","min":0,"max":10,"step":1,"value":2} with {"type":"MetricBar","label":"…","value":{"@path":"/n"},"scale":2,"max":20}. Let the person try something: a bar that follows a slider, or panels behind tabs.`,
      ),
  }),
} satisfies Form<z.ZodObject>
type WrittenLesson = z.infer<typeof writeLesson.input>

/** Gaps are marked in the sentence itself: two lists that must agree never do. */
const gap = /\[\[([^[\]|]+)\|?([^[\]|]*)\]\]/g

const writePractice = {
  name: 'writePractice',
  description: 'Writes the exercises of a lesson.',
  input: z.object({
    keywords: z.array(z.array(words)).describe('For each concept, in order, two or three short keywords'),
    recall: words.describe('Asks the person to explain the idea in their own words'),
    question: words.describe('Can only be answered by whoever has understood'),
    rightAnswer: z.object({ text: words, why: words }),
    wrongAnswers: z
      .array(z.object({ text: words, misconception: words.describe('Its name, in a few words'), why: words }))
      .min(2)
      .max(3)
      .describe(
        'What people believe who have not understood it yet. As long and as careful as the right one',
      ),
    gapSentence: z.object({
      task: words,
      sentence: words.describe('With two or three gaps, each as [[missing words|a hint]]'),
      otherWords: z.array(words).min(1).describe('Words that fit no gap, of the same kind'),
    }),
    workedSteps: z.array(words).min(2).describe('How the question is answered, step by step'),
    contrasts: z
      .array(z.object({ title: words, holds: words, doesNotHold: words, rule: words }))
      .min(1)
      .describe('Two pairs of cases that look alike: one where the idea holds, one where it doesn’t'),
    faultyReasoning: z.object({
      task: words,
      steps: z.array(words).min(3),
      faultyStep: z.int().min(1).describe('The number of the one wrong step, from 1'),
      why: words,
    }),
  }),
} satisfies Form<z.ZodObject>
export type WrittenPractice = z.infer<typeof writePractice.input>

const task = z.object({
  prompt: words,
  criteria: z.array(words).min(2).describe('What a good answer has in it'),
})
const writeTasks = {
  name: 'writeTasks',
  description: 'Writes two tasks with free answers.',
  input: z.object({
    capstone: task.describe('Brings all concepts of the lesson together'),
    applicationExercise: task.describe('Uses them somewhere the material doesn’t mention'),
  }),
} satisfies Form<z.ZodObject>

export interface TaughtUnit {
  readonly title: string
  readonly concepts: readonly Listed[]
}

function about({ title, concepts }: TaughtUnit, wish: string): string {
  const list = concepts.map((concept, at) => `${at + 1}. ${concept.title}: ${concept.summary}`).join('\n')
  return `${wish}\n\nThe lesson is called "${title}" and teaches these concepts:\n${list}\n\nBelow are the passages that it rests on.`
}

export function lessonFor(unit: TaughtUnit, material: string): Question<typeof writeLesson.input> {
  return { form: writeLesson, task: about(unit, 'Write the lesson.'), material }
}

export function practiceFor(unit: TaughtUnit, material: string): Question<typeof writePractice.input> {
  return {
    form: writePractice,
    task: about(unit, 'Write exercises for this lesson.'),
    material,
    check: (practice) => {
      const { gapSentence, faultyReasoning } = practice
      const { steps, faultyStep } = faultyReasoning
      if (realWrongAnswers(practice).length === 0) return 'the wrong answers say the same as the right one'
      if (!gapSentence.sentence.match(gap)) return 'the sentence has no gap like [[missing words|a hint]]'
      return faultyStep > steps.length ? `there is no step ${faultyStep}` : undefined
    },
  }
}

export function tasksFor(unit: TaughtUnit, material: string): Question<typeof writeTasks.input> {
  return { form: writeTasks, task: about(unit, 'Write two tasks for the end of this lesson.'), material }
}

/** Some models write the right one again, or one of them twice. */
function realWrongAnswers({ rightAnswer, wrongAnswers }: WrittenPractice): WrittenPractice['wrongAnswers'] {
  const known = new Set([bareWords(rightAnswer.text)])
  return wrongAnswers.filter(({ text }) => {
    const said = bareWords(text)
    return !known.has(said) && known.add(said)
  })
}

/** Other signs and capitals may make the difference: CO is not Co. */
function bareWords(text: string): string {
  const words = text.replace(/\s+/g, ' ').replace(/ ?[.。]? ?$/u, '')
  return words.replace(/^\p{Lu}(?=\p{Ll}{2})/u, (letter) => letter.toLowerCase())
}

interface Written {
  readonly unit: TaughtUnit
  readonly materialName: string
  readonly language: LearningLanguage
  readonly lesson: WrittenLesson
  readonly practice: WrittenPractice
  /** Where the model's own doesn't fit. */
  readonly spareDiagram: ConceptCard['diagram']
}

export function cardFrom(written: Written): ConceptCard {
  const { unit, materialName, language, lesson, practice, spareDiagram } = written
  const { rightAnswer, gapSentence, faultyReasoning } = practice
  const gaps = [...gapSentence.sentence.matchAll(gap)]
  let slots = 0
  const right = { id: 'right', text: rightAnswer.text, misconceptionLabel: '', feedback: rightAnswer.why }
  const options = realWrongAnswers(practice).map(({ text, misconception, why }, at) => ({
    id: `wrong-${at + 1}`,
    text,
    misconceptionLabel: misconception,
    feedback: why,
  }))
  // Nobody learns that the first one is always right.
  options.splice(practice.question.length % (options.length + 1), 0, right)
  const hasCode = lesson.code.trim() !== '' && lesson.codeLanguage.trim() !== ''
  return {
    title: unit.title,
    bridge: lesson.bridge,
    hookQuestion: lesson.hookQuestion,
    formula: lesson.formula,
    diagnosticQuestion: practice.question,
    probePrompt: practice.recall,
    explanation: explanationOf(unit, lesson),
    workedSteps: practice.workedSteps,
    contrastPairs: practice.contrasts.map(({ title, holds, doesNotHold, rule }) => ({
      title,
      caseA: holds,
      caseB: doesNotHold,
      takeaway: rule,
    })),
    diagnosticOptions: options,
    correctOptionId: right.id,
    cloze: {
      prompt: gapSentence.task,
      template: gapSentence.sentence.replace(gap, () => `{{${slots++}}}`),
      slotHints: gaps.map(([, , hint = '']) => hint.trim()),
      answers: gaps.map(([, missing = '']) => missing.trim()),
      distractors: gapSentence.otherWords,
      explanation: wordsOfBlocks(language).gapExplanation,
    },
    stepBugSpotter: {
      prompt: faultyReasoning.task,
      explanation: faultyReasoning.why,
      steps: faultyReasoning.steps,
      faultyStepIndex: faultyReasoning.faultyStep - 1,
    },
    tagGroups: unit.concepts.map(({ title }, at) => ({ title, tags: practice.keywords[at] ?? [] })),
    diagram: readDiagram(lesson.explainer) ?? spareDiagram,
    exhibit: {
      materialName,
      tableRows: lesson.table,
      formulaInUnicode: !lesson.isFormulaLatex,
      ...(hasCode && { codeListing: lesson.code, codeLanguage: lesson.codeLanguage }),
    },
    windowSizes: [4, 4, 3],
  }
}

/** A paragraph for each concept, whose name it stands under, however many the model has written. */
function explanationOf({ concepts }: TaughtUnit, { explanation }: WrittenLesson): string[] {
  const last = concepts.length - 1
  return concepts.map(({ title, summary }, at) => {
    const written = at === last ? explanation.slice(at).join('\n\n') : explanation[at]
    return written || summary || title
  })
}

function readDiagram(written: string): ConceptCard['diagram'] | undefined {
  return Diagram.safeParse(parseJson(written)).data
}

import { LearningError } from '../errors.ts'
import {
  bool,
  enumeration,
  float64,
  handle,
  int32,
  int64,
  json,
  list,
  operation,
  optional,
  record,
  text,
  union,
  type ValueOf,
} from '../wire/wire.ts'
import { AnswerReview, LearningSubmission, LearningSubmissionState } from './activities.ts'
import {
  ActivityBlock,
  ActivityEvent,
  AnswerConfidence,
  QualityFeedback,
  ReadingPaceMode,
  SectionFollowup,
  SectionProgress,
  SignalResult,
  SignalSubmission,
} from './blocks.ts'
import { PassageArea } from './materials.ts'
import { LearningLanguage } from './notebooks.ts'
import { LearningTaskFailure } from './tasks.ts'

/**
 * What the learning home, the square, the maps and the sections are made of. A section is a level of a notebook's path,
 * and has its id. Whoever shows something of this reads again when `followLearning` tells of a change.
 */

const texts = list(text)

/** How far a notebook's material has become something to learn from. */
export const NotebookProgress = union('NotebookProgress', {
  /** Nobody has begun with what is there. Without any material there is nothing to prepare. */
  idle: {},
  running: {
    /** `reading` until it is known what the material teaches. */
    activity: enumeration('PreparationActivity', ['reading', 'preparing']),
    percent: int32,
  },
  ready: {},
  paused: {},
  /** None for what is not the model's fault. */
  failed: { failure: optional(LearningTaskFailure) },
})
export type NotebookProgress = ValueOf<typeof NotebookProgress>

/** The book of the square that a notebook is shared as. */
export const SharedBookRef = record('SharedBookRef', { bookId: text, version: int32 })
export type SharedBookRef = ValueOf<typeof SharedBookRef>

export const NotebookSummary = record('NotebookSummary', {
  id: text,
  title: text,
  /** The notebook was made from a book of the square. */
  isPublicSubscription: bool,
  /** What that book says of itself. */
  sourceBookLabel: optional(text),
  materialCount: int32,
  sectionCount: int32,
  preparation: NotebookProgress,
  sharedBook: optional(SharedBookRef),
})
export type NotebookSummary = ValueOf<typeof NotebookSummary>

export const LearningGoal = union('LearningGoal', {
  explore: {},
  examPrep: {
    dailyBudgetMinutes: optional(int32),
    /** YYYY-MM-DD. */
    targetDate: optional(text),
  },
})
export type LearningGoal = ValueOf<typeof LearningGoal>

export const CurriculumUnit = record('CurriculumUnit', {
  /** The id of the section. */
  id: text,
  title: text,
  /** What it teaches. */
  goal: optional(text),
  progress: SectionProgress,
  /** For review. What is mastered fades too. */
  isDue: bool,
})
export type CurriculumUnit = ValueOf<typeof CurriculumUnit>

/** Two may have the same title: they are told apart by their place. */
export const CurriculumTrack = record('CurriculumTrack', {
  kind: enumeration('CurriculumTrackKind', ['core', 'specialty']),
  /** Only a specialty has one of its own. */
  title: optional(text),
  units: list(CurriculumUnit),
})
export type CurriculumTrack = ValueOf<typeof CurriculumTrack>

/** A card of a section, and the window in which it lies. */
const cardPlace = { sectionId: text, windowIndex: int32, blockId: text }

export const SourceCredit = record('SourceCredit', {
  title: text,
  author: text,
  edition: text,
  licenseNote: text,
})
export type SourceCredit = ValueOf<typeof SourceCredit>

/** The learning map. */
export const NotebookDetail = record('NotebookDetail', {
  notebook: NotebookSummary,
  language: LearningLanguage,
  learningGoal: LearningGoal,
  /** Empty until there is something to learn. */
  curriculum: list(CurriculumTrack),
  /** Its sections were made of a person's own text by rule. */
  isMadeWithoutAi: bool,
  /** The next section, by its question: whoever knows the answer can skip it. */
  placement: optional(record('PlacementSuggestion', cardPlace)),
  /** The section to go on with. */
  recommendedStart: optional(text),
  /** Sections that are due. */
  reviewCount: int32,
  /** When the next one falls due. */
  nextDueMs: optional(int64),
  /** In the order of its materials. */
  sourceCredits: list(SourceCredit),
})
export type NotebookDetail = ValueOf<typeof NotebookDetail>

export const StudyDuration = enumeration('StudyDuration', ['short', 'standard', 'extended'])
export type StudyDuration = ValueOf<typeof StudyDuration>

export const DailyTaskAction = union('DailyTaskAction', {
  study: {},
  continue: { windowIndex: int32 },
  review: { windowIndex: int32, blockId: text },
})
export type DailyTaskAction = ValueOf<typeof DailyTaskAction>

export const DailyTask = record('DailyTask', {
  sectionId: text,
  title: text,
  estimatedSeconds: int32,
  action: DailyTaskAction,
})
export type DailyTask = ValueOf<typeof DailyTask>

export const DailyFlowBlock = record('DailyFlowBlock', {
  notebookId: text,
  title: text,
  tasks: list(DailyTask),
})
export type DailyFlowBlock = ValueOf<typeof DailyFlowBlock>

/** The plan of the day. Notebooks without a task are left out. */
export const DailyFlow = record('DailyFlow', {
  duration: StudyDuration,
  blocks: list(DailyFlowBlock),
  /** When it stops being true without anybody doing anything: something falls due, or a new day begins. */
  validUntilMs: int64,
})
export type DailyFlow = ValueOf<typeof DailyFlow>

export const SquareBook = record('SquareBook', {
  id: text,
  /** What its cover is made from: it stays the same for all editions. */
  slug: text,
  title: text,
  subtitle: text,
  /** Both are empty for what somebody has made of their own material. */
  authorLabel: text,
  disciplineLabel: text,
  language: LearningLanguage,
  unitCount: int32,
  version: int32,
  visibility: enumeration('BookVisibility', ['officialCurated', 'communityShared']),
  /** Shared from a notebook of this person. */
  isMine: bool,
  /** The notebook that was made from this book. */
  subscribedNotebookId: optional(text),
})
export type SquareBook = ValueOf<typeof SquareBook>

export const SquareBookUnit = record('SquareBookUnit', { title: text, goal: text })
export type SquareBookUnit = ValueOf<typeof SquareBookUnit>

export const SquareBookDetail = record('SquareBookDetail', {
  book: SquareBook,
  sourceCredits: list(SourceCredit),
  units: list(SquareBookUnit),
})
export type SquareBookDetail = ValueOf<typeof SquareBookDetail>

/**
 * How a card was left, so that it goes on from there after a restart: with its clock, or the next answer would come out
 * of order.
 */
export const CardSession = record('CardSession', {
  blockId: text,
  /** As the card itself keeps it: half a sentence is no answer yet. */
  draft: json<unknown>('CardDraft'),
  confidence: optional(AnswerConfidence),
  activeMs: int64,
  backgroundMs: int64,
  telemetry: list(ActivityEvent),
  /**
   * What was sent last, to be sent again as it is while there is no result. None while the person answers, also once
   * more. With a result, the next time that somebody opens the section begins afresh.
   */
  submission: optional(SignalSubmission),
})
export type CardSession = ValueOf<typeof CardSession>

export const PendingFollowup = record('PendingFollowup', { triggerBlockId: text, triggerSubmissionId: text })
export type PendingFollowup = ValueOf<typeof PendingFollowup>

/** The cards that are studied in one go. */
export const SectionWindow = record('SectionWindow', {
  index: int32,
  count: int32,
  items: list(ActivityBlock),
  /** Blocks that are done, without those that were answered wrongly since. */
  completedBlocks: texts,
  /** Indexes of the windows with cards that nobody has answered yet. */
  openWindows: list(int32),
  /** Cards of the whole section that were wrong, in its order. */
  cardsToReview: list(record('CardPlace', { windowIndex: int32, blockId: text })),
  /** How much of the whole section is done, from 0 to 1. */
  progress: float64,
  paceMode: ReadingPaceMode,
  activeFollowups: list(SectionFollowup),
  pendingFollowups: list(PendingFollowup),
  qualityFeedback: list(QualityFeedback),
  /** Of these cards and of those in follow-ups. The latest comes last. */
  sessions: list(CardSession),
  /** The results of the submissions in these sessions. */
  results: list(SignalResult),
})
export type SectionWindow = ValueOf<typeof SectionWindow>

export const SectionStudy = record('SectionStudy', {
  title: text,
  /** With the ids of notebook and section the key of the level, whose progress, failure and retry are shown meanwhile. */
  compilationId: text,
  /** None until the content is there. Whoever opens the section asks for it. */
  window: optional(SectionWindow),
  /** The same text is practised as a level too. Somebody has begun there, and has yet to answer the rest. */
  isLevelUnderWay: bool,
})
export type SectionStudy = ValueOf<typeof SectionStudy>

/** Where the words of a source can be seen in their place. */
export const SourceFigure = union('SourceFigure', {
  /** Of a stored PDF, which `openMaterialFile` opens. */
  pdfPage: { page: int32, highlights: list(PassageArea) },
  /** Of a book: drawn as text, on a page of 600 to 800. */
  textPage: {
    paragraphs: list(record('SourcePageParagraph', { text, fontSize: float64, isFocus: bool })),
  },
})
export type SourceFigure = ValueOf<typeof SourceFigure>

export const SourceDisplayKind = enumeration('SourceDisplayKind', [
  'documentPage',
  'documentSection',
  'slide',
  'timelineSegment',
])
export type SourceDisplayKind = ValueOf<typeof SourceDisplayKind>

/** A place in a material that a section was made from. */
export const SectionSource = record('SectionSource', {
  id: text,
  materialName: text,
  kind: SourceDisplayKind,
  /** Its parts are separated by " · ", and the first one is enough for a menu. */
  label: text,
  /** What the section quotes from there. */
  excerpts: texts,
  figure: optional(SourceFigure),
  /** The recording of a lecture, which `openMaterialFile` opens. No kind of file that people can add is one yet. */
  audio: optional(text),
})
export type SectionSource = ValueOf<typeof SectionSource>

export const SectionSources = record('SectionSources', { title: text, sources: list(SectionSource) })
export type SectionSources = ValueOf<typeof SectionSources>

export const DocumentBlock = union('DocumentBlock', {
  heading: { level: int32, text },
  paragraph: { text },
  formula: { notation: enumeration('FormulaNotationView', ['unicode', 'latex', 'mathMl']), source: text },
  code: { language: optional(text), source: text },
  table: { headerRows: int32, rows: list(texts) },
  caption: { text },
  footnote: { label: text, text },
})
export type DocumentBlock = ValueOf<typeof DocumentBlock>

/** The full text of a source, in reading order. */
export const GroundingDocument = record('GroundingDocument', {
  materialName: text,
  blocks: list(DocumentBlock),
})
export type GroundingDocument = ValueOf<typeof GroundingDocument>

/** How an activity of a level was left. */
export const ActivityDraft = record('ActivityDraft', {
  activityId: text,
  answerText: text,
  selectedOptionIds: texts,
  orderedOptionIds: texts,
  slotAnswers: list(record('SlotAnswer', { slot: text, optionId: text })),
  /** None where a step has no score yet. */
  stepScores: list(optional(float64)),
  confidence: optional(float64),
  revealed: bool,
  markedForReview: bool,
  elapsedMs: int64,
  /** To be sent again as it is, until there is a receipt. */
  submission: optional(LearningSubmission),
})
export type ActivityDraft = ValueOf<typeof ActivityDraft>

/** Where a person is in a level. */
export const LessonPosition = record('LessonPosition', {
  /** 0 is the text, and the activities follow from 1. */
  page: int32,
  drafts: list(ActivityDraft),
  /** What has become of the submissions in the drafts. None where the core has never got one. */
  grades: list(
    record('ActivityGrade', {
      activityId: text,
      state: LearningSubmissionState,
      /** It was wrong, and nothing of it is left to review. */
      isReviewed: bool,
      /** Once it is judged. */
      review: optional(AnswerReview),
    }),
  ),
})
export type LessonPosition = ValueOf<typeof LessonPosition>

const session = handle('LearningSession')
const fails = LearningError
const notebook = { session, notebookId: text }
const section = { ...notebook, sectionId: text }
const card = { ...section, blockId: text }

/** The oldest first. */
export const listShelf = operation(1160, 'learning.listShelf', {
  takes: { session },
  gives: list(NotebookSummary),
  fails,
})
export const getNotebookDetail = operation(1161, 'learning.getNotebookDetail', {
  takes: notebook,
  gives: NotebookDetail,
  fails,
})
/** To continue is `startCompilation`, to pause `stopCompilation`. */
export const getNotebookProgress = operation(1162, 'learning.getNotebookProgress', {
  takes: notebook,
  gives: NotebookProgress,
  fails,
})
/** Adds the text to a notebook, or to a new one, and begins to prepare it. Of a text that can't be used nothing stays. */
export const learnFromText = operation(1163, 'learning.learnFromText', {
  takes: {
    session,
    notebookId: optional(text),
    title: text,
    markdown: text,
    /** The language of a new notebook. */
    language: LearningLanguage,
  },
  /** The notebook's id. */
  gives: text,
  fails,
})
export const setLearningGoal = operation(1164, 'learning.setGoal', {
  takes: { ...notebook, goal: LearningGoal },
  fails,
})
export const getDailyFlow = operation(1165, 'learning.getDailyFlow', {
  takes: { session, duration: StudyDuration },
  gives: DailyFlow,
  fails,
})

export const listSquareBooks = operation(1166, 'learning.listSquareBooks', {
  takes: { session },
  gives: list(SquareBook),
  fails,
})
export const getSquareBook = operation(1167, 'learning.getSquareBook', {
  takes: { session, bookId: text },
  gives: SquareBookDetail,
  fails,
})
/** Makes a notebook from a book, once. */
export const subscribeSquareBook = operation(1168, 'learning.subscribeSquareBook', {
  takes: { session, bookId: text },
  gives: NotebookDetail,
  fails,
})
/** Whoever shares it again gets the same. One that isn't ready is a conflict. */
export const shareNotebook = operation(1169, 'learning.shareNotebook', {
  takes: notebook,
  gives: SharedBookRef,
  fails,
})
export const unshareNotebook = operation(1170, 'learning.unshareNotebook', { takes: notebook, fails })

/** Without an index, the window that the person has come to. */
export const openSection = operation(1171, 'learning.openSection', {
  takes: { ...section, windowIndex: optional(int32) },
  gives: SectionStudy,
  fails,
})
/** The next time begins at the usual pace. */
export const leaveSection = operation(1172, 'learning.leaveSection', { takes: section, fails })
export const saveCardSession = operation(1173, 'learning.saveCardSession', {
  takes: { ...section, card: CardSession },
  fails,
})
/**
 * The same submission gets the same result, however often it is sent. The answer to a placement only says whether the
 * section is skipped: nothing in it has been studied yet.
 */
export const submitSignal = operation(1174, 'learning.submitSignal', {
  takes: { ...card, submission: SignalSubmission, isPlacement: optional(bool) },
  gives: SignalResult,
  fails,
})
export const startFollowup = operation(1175, 'learning.startFollowup', {
  takes: { ...card, submissionId: text },
  gives: SectionFollowup,
  fails,
})
/** By the card whose answer has asked for it. */
export const dismissFollowup = operation(1176, 'learning.dismissFollowup', { takes: card, fails })
export const sendQualityFeedback = operation(1177, 'learning.sendQualityFeedback', {
  takes: { ...section, feedback: QualityFeedback },
  fails,
})
export const getSectionSources = operation(1178, 'learning.getSectionSources', {
  takes: section,
  gives: SectionSources,
  fails,
})
export const getGroundingDocument = operation(1179, 'learning.getGroundingDocument', {
  takes: { ...section, sourceId: text },
  gives: GroundingDocument,
  fails,
})

/** How much of a level was answered, and whether it is known, also where that was shown in its section. */
export const LevelProgress = record('LevelProgress', {
  unitId: text,
  isMastered: bool,
  answeredCount: int32,
  activityCount: int32,
})
export type LevelProgress = ValueOf<typeof LevelProgress>

/** Of the levels in which something was, or that are known. */
export const listLevelProgress = operation(1184, 'learning.listLevelProgress', {
  takes: notebook,
  gives: list(LevelProgress),
  fails,
})
export const getLessonPosition = operation(1181, 'learning.getLessonPosition', {
  takes: section,
  gives: LessonPosition,
  fails,
})
export const saveLessonPage = operation(1182, 'learning.saveLessonPage', {
  takes: { ...section, page: int32 },
  fails,
})
export const saveActivityDraft = operation(1183, 'learning.saveActivityDraft', {
  takes: { ...section, draft: ActivityDraft },
  fails,
})

import { type Atom, atom } from 'jotai'
import { selectAtom } from 'jotai/utils'
import type { LessonActivity } from '../../../../protocol/learning/activities.ts'
import type { ActivityDraft, LessonPosition } from '../../../../protocol/learning/service.ts'
import { appResumedProvider } from '../../../platform/app_lifecycle.ts'
import { store } from '../../../platform/store.ts'
import { type LearningReadProvider, learningRead } from '../../learning_reads.ts'
import { type LevelKey, learningRepository, type SectionKey } from '../../learning_repository.ts'
import {
  answerOf,
  canSubmitActivity,
  draftForAnotherTry,
  freshDraft,
  isSameState,
  type LessonActivityState,
} from './activity_state.ts'

/** Where somebody is in a level, and what they have answered there. */
export interface LessonActivityStates {
  /** 0 is the text, and the activities follow from 1. */
  readonly currentPage: number
  readonly stateFor: (activityId: string) => LessonActivityState
}

type Sending = Pick<LessonActivityState, 'isSubmitting' | 'error'>

const idle: Sending = { isSubmitting: false }
const saveEveryMs = 400

/** One level as it is practised. All of it is stored as it comes about. */
export class LessonActivitiesNotifier {
  /** What is stored. Before it is known nobody may answer: the new answers would take the place of the old ones. */
  readonly storedProvider: LearningReadProvider<LessonPosition>
  /** The page alone, which few changes concern. */
  readonly pageProvider: Atom<number>
  readonly provider: Atom<LessonActivityStates>
  readonly #level: LevelKey
  readonly #section: SectionKey
  readonly #sessionId = crypto.randomUUID()
  /** What has been done since the start, in place of what is stored. */
  readonly #page = atom<number>()
  readonly #drafts = atom<ReadonlyMap<string, ActivityDraft>>(new Map())
  readonly #sendings = atom<ReadonlyMap<string, Sending>>(new Map())
  readonly #activityProviders = new Map<string, Atom<LessonActivityState>>()
  readonly #unsaved = new Set<string>()
  #saving: ReturnType<typeof setTimeout> | undefined
  #currentActivityId: string | undefined
  /** While somebody has the current activity in front of them. */
  #countedUntilMs: number | undefined

  constructor(level: LevelKey) {
    this.#level = level
    const section = { notebookId: level.notebookId, sectionId: level.unitId }
    this.#section = section
    this.storedProvider = learningRead(
      () => learningRepository.getLessonPosition(section),
      ({ notebookId, unitId, part }) =>
        part === 'study' && notebookId === level.notebookId && unitId === level.unitId,
    )
    this.pageProvider = atom((get) => get(this.#page) ?? get(this.storedProvider).value?.page ?? 0)
    this.provider = atom((get) => {
      const { value } = get(this.storedProvider)
      const drafts = get(this.#drafts)
      const sendings = get(this.#sendings)
      return {
        currentPage: get(this.pageProvider),
        stateFor: (activityId) => {
          const stored = value?.drafts.find((each) => each.activityId === activityId)
          const draft = drafts.get(activityId) ?? stored ?? freshDraft(activityId)
          const sent = draft.submission?.submissionId
          // A grade that was read before the latest answer belongs to the one before it.
          const isOfThis = sent !== undefined && stored?.submission?.submissionId === sent
          const judged = isOfThis ? value?.grades.find((each) => each.activityId === activityId) : undefined
          if (judged) {
            const { state: grade, isReviewed, review } = judged
            return { draft, ...idle, grade, isReviewed, review }
          }
          return { draft, ...(sendings.get(activityId) ?? idle) }
        },
      }
    })
  }

  /** One activity alone. It keeps still while others change. */
  activityProvider(activityId: string): Atom<LessonActivityState> {
    return this.#activityProviders.getOrInsertComputed(activityId, () =>
      selectAtom(this.provider, ({ stateFor }) => stateFor(activityId), isSameState),
    )
  }

  /** Somebody has the level in front of them, until the answered function is called. */
  show(): () => void {
    const follow = () => {
      if (store.get(appResumedProvider)) this.#countedUntilMs = performance.now()
      else this.#pause()
    }
    follow()
    const stopFollowing = store.sub(appResumedProvider, follow)
    return () => {
      stopFollowing()
      this.#pause()
    }
  }

  /** Without an activity, the text. */
  selectPage(page: number, activityId: string | undefined): void {
    if (activityId !== this.#currentActivityId) {
      this.#countTime()
      this.#currentActivityId = activityId
    }
    if (store.get(this.pageProvider) === page) return
    store.set(this.#page, page)
    void learningRepository.saveLessonPage(this.#section, page)
  }

  /** An answer that is on its way, or has arrived, stays as it is. */
  edit(activityId: string, change: Partial<ActivityDraft>): void {
    const { draft } = this.#stateFor(activityId)
    if (!draft.submission) this.#put({ ...draft, ...change })
  }

  /** Once more the same one, where the last time has failed. */
  async submit(activity: LessonActivity, rating = 1): Promise<void> {
    const { id } = activity
    this.#countTime()
    const { draft, grade, isSubmitting } = this.#stateFor(id)
    if (isSubmitting || grade) return
    const submission = draft.submission ?? this.#submissionOf(activity, draft, rating)
    if (!submission) return
    const sent = { ...draft, markedForReview: false, submission }
    this.#put(sent)
    this.#setSending(id, { isSubmitting: true })
    this.#unsaved.delete(id)
    // The core takes them in turn: what can be sent again after a restart, the answer, and its grade, unless a model
    // has to read it first.
    const saving = learningRepository.saveActivityDraft(this.#section, sent)
    const submitting = learningRepository.submitActivity(submission)
    const reading = store.set(this.storedProvider)
    const failed = [await saving, await submitting].find(({ outcome }) => outcome === 'failure')
    await reading
    // A model is looked for before a written answer is taken in.
    if (!failed && !this.#stateFor(id).grade) await store.set(this.storedProvider)
    this.#setSending(id, failed?.outcome === 'failure' ? { ...idle, error: failed.error } : idle)
  }

  tryAgain(activityId: string): void {
    const { draft, grade } = this.#stateFor(activityId)
    if (grade?.status !== 'completed' && grade?.status !== 'failed') return
    this.#countTime()
    this.#put(draftForAnotherTry(draft))
  }

  #stateFor(activityId: string): LessonActivityState {
    return store.get(this.provider).stateFor(activityId)
  }

  #submissionOf(activity: LessonActivity, draft: ActivityDraft, rating: number): ActivityDraft['submission'] {
    const { confidence, elapsedMs } = draft
    if (confidence === undefined || !canSubmitActivity(draft, activity.content)) return undefined
    const { notebookId, compilationId, unitId } = this.#level
    return {
      ...{ notebookId, unitId, confidence, elapsedMs },
      curriculumId: compilationId,
      activityId: activity.id,
      submissionId: crypto.randomUUID(),
      sessionId: this.#sessionId,
      submittedAt: new Date().toISOString(),
      answer: answerOf(activity, draft, rating),
    }
  }

  #setSending(activityId: string, sending: Sending): void {
    store.set(this.#sendings, new Map(store.get(this.#sendings)).set(activityId, sending))
  }

  #put(draft: ActivityDraft): void {
    store.set(this.#drafts, new Map(store.get(this.#drafts)).set(draft.activityId, draft))
    this.#unsaved.add(draft.activityId)
    // A choice is stored at once, and what is typed every now and then.
    if (this.#saving === undefined) this.#save()
  }

  #save(): void {
    clearTimeout(this.#saving)
    this.#saving = undefined
    if (this.#unsaved.size === 0) return
    for (const id of this.#unsaved)
      void learningRepository.saveActivityDraft(this.#section, this.#stateFor(id).draft)
    this.#unsaved.clear()
    this.#saving = setTimeout(() => this.#save(), saveEveryMs)
  }

  #countTime(): void {
    const id = this.#currentActivityId
    if (this.#countedUntilMs === undefined) return
    const now = performance.now()
    const passedMs = Math.round(now - this.#countedUntilMs)
    this.#countedUntilMs = now
    if (id !== undefined) this.edit(id, { elapsedMs: this.#stateFor(id).draft.elapsedMs + passedMs })
  }

  #pause(): void {
    this.#countTime()
    this.#countedUntilMs = undefined
    this.#save()
  }
}

const notifiers = new Map<string, LessonActivitiesNotifier>()

export function lessonActivities(level: LevelKey): LessonActivitiesNotifier {
  const { notebookId, compilationId, unitId } = level
  const key = JSON.stringify([notebookId, compilationId, unitId])
  return notifiers.getOrInsertComputed(key, () => new LessonActivitiesNotifier(level))
}

import {
  bool,
  enumeration,
  list,
  operation,
  optional,
  record,
  streamOperation,
  text,
  type ValueOf,
} from './wire/wire.ts'

/**
 * What a run wants to know of the person before it goes on. It stands in the conversation, under the step that waits.
 * It comes from the browser's own rules, never from what a model has written, and lives as long as its run.
 */
export const AgentQuestion = record('AgentQuestion', {
  id: text,
  /** The conversation that the person sees, also when a run below it asks. */
  threadId: text,
  /** The `toolCallId` of the step there that waits. */
  toolCallId: text,
  /** The tab that it is about. */
  tabId: optional(text),
  kind: enumeration('AgentQuestionKind', [
    /** Type and press on a site that the person has not named. */
    'useSite',
    /** Open an address that comes from a page. */
    'openAddress',
    /** Try out code that a model has written in the person's own page. */
    'runPageCode',
    'deleteBookmarks',
    'renameBookmarks',
    'moveBookmarks',
    'closeTabs',
    /** Order, pay, send, publish, delete: prepared, and for the person to do. Ends with the tab's return. */
    'lastStep',
    /** Only the person can go on: a password, a payment, a page that wants real input. Ends with the tab's return. */
    'takeOver',
  ]),
  /** Hosts, names of what goes, or the words on the button. None where the person has taken the tab by themselves. */
  subjects: list(text),
})
export type AgentQuestion = ValueOf<typeof AgentQuestion>

/** All that are open, again after every change. */
export const followAgentQuestions = streamOperation(1100, 'agentQuestions.follow', {
  item: list(AgentQuestion),
})
/** For those that a yes or no ends. A no is told to the model, and the run goes on. */
export const answerAgentQuestion = operation(1101, 'agentQuestions.answer', {
  takes: { id: text, isAllowed: bool },
})

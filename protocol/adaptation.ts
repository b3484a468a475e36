import { AgentThreadError, PluginError } from './errors.ts'
import { bool, newHandle, operation, optional, record, text, uint64, type ValueOf } from './wire/wire.ts'

/** Sites that an assistant changes as the person wishes: what is tried out in one tab, and what is kept for the site. */

export const pageAdapterId = 'page-adapter'

/** The adaptation of a site in one tab. */
export const AdaptationSiteState = record('AdaptationSiteState', {
  sessionId: text,
  /** The address for which the assistant is asked. */
  agentScope: text,
  /** The host. */
  extraText: text,
  threadId: optional(text),
  /** There is something that the person has not saved. */
  hasDraft: bool,
  publishedVersion: optional(uint64),
  publishedEnabled: bool,
  draftVersion: uint64,
  /** Where "Undo" leads. */
  revertVersion: optional(uint64),
  draftPreviewOn: bool,
})
export type AdaptationSiteState = ValueOf<typeof AdaptationSiteState>

export const AdaptationUrlPolicy = record('AdaptationUrlPolicy', {
  allowed: bool,
  /** The kind of a protected page. */
  reason: optional(text),
  host: optional(text),
})

const ofPage = { tabId: text, pageUrl: text }
const sessionId = text
const fails = PluginError

export const checkAdaptationUrlPolicy = operation(403, 'adaptation.urlPolicy', {
  takes: { pageUrl: text },
  gives: AdaptationUrlPolicy,
})
/** With a line for each that has come, gone or stayed beside them. */
export const diffAdaptationDraft = operation(404, 'adaptation.diffDraft', {
  takes: { sessionId },
  gives: text,
  fails,
})
export const discardAdaptationDraft = operation(405, 'adaptation.discardDraft', {
  takes: { tabId: text, sessionId },
  fails,
})
export const prepareAdaptationDraft = operation(406, 'adaptation.prepareSiteDraft', {
  takes: ofPage,
  gives: AdaptationSiteState,
  fails,
})
/** Answers the saved version. */
export const publishAdaptationDraft = operation(407, 'adaptation.publishDraft', {
  takes: { sessionId },
  gives: uint64,
  fails,
})
export const resetAdaptationSession = operation(408, 'adaptation.resetSession', { takes: ofPage, fails })
export const revertAdaptationDraft = operation(409, 'adaptation.revertDraft', {
  takes: { tabId: text, sessionId, version: uint64 },
  gives: uint64,
  fails,
})
export const setPublishedAdaptationEnabled = operation(410, 'adaptation.setPublishedEnabled', {
  takes: { tabId: text, sessionId, enabled: bool },
  fails,
})
export const getAdaptationSiteState = operation(411, 'adaptation.siteState', {
  takes: ofPage,
  gives: optional(AdaptationSiteState),
  fails,
})
export const toggleAdaptationPreview = operation(412, 'adaptation.togglePreview', {
  takes: { tabId: text, sessionId, enabled: bool },
  fails,
})

/** A conversation in which something is to be adapted: the page of a tab, or whatever site the person names there. */
export const createThreadForAgent = operation(74, 'agentThread.createForAgent', {
  takes: { agentId: text, title: text, tabId: optional(text), pageUrl: optional(text) },
  gives: newHandle('AgentThread'),
  fails: AgentThreadError,
})

/** What the core has the window do for the assistant: see `window_tools.ts`. */
export const adaptationTools = {
  /**
   * `{ tabId, isStuck }`: what the core says that the tab shows of its adaptation. Answers `stuck` when the page no longer
   * does; told so, the window opens it anew without asking it anything.
   */
  show: 'showAdaptation',
  /** `{ tabId, sessionId }` to `AdaptationFailure[]` */
  failures: 'failuresOfAdaptation',
} as const

/** An error of the draft's code, with its place there. */
export type AdaptationFailure = string

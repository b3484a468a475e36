import * as calls from '../../../protocol/adaptation.ts'
import { runWorkspaceAction } from '../../core_bridge/workspace/workspace_action.ts'

interface AdaptedPage {
  readonly tabId: string
  readonly pageUrl: string
}
interface Draft {
  readonly tabId: string
  readonly sessionId: string
}

/** The adaptations that the core keeps. */
export const adaptationRepository = {
  siteState: (page: AdaptedPage) =>
    runWorkspaceAction('adaptation.siteState', calls.getAdaptationSiteState, () => page),
  prepareSiteDraft: (page: AdaptedPage) =>
    runWorkspaceAction('adaptation.prepareSiteDraft', calls.prepareAdaptationDraft, () => page),
  resetSession: (page: AdaptedPage) =>
    runWorkspaceAction('adaptation.resetSession', calls.resetAdaptationSession, () => page),
  createThread: (title: string, page?: AdaptedPage) =>
    runWorkspaceAction('agentThread.createForAgent', calls.createThreadForAgent, () => ({
      agentId: calls.pageAdapterId,
      title,
      ...page,
    })),
  diffDraft: ({ sessionId }: Draft) =>
    runWorkspaceAction('adaptation.diffDraft', calls.diffAdaptationDraft, () => ({ sessionId })),
  publishDraft: ({ sessionId }: Draft) =>
    runWorkspaceAction('adaptation.publishDraft', calls.publishAdaptationDraft, () => ({ sessionId })),
  discardDraft: (draft: Draft) =>
    runWorkspaceAction('adaptation.discardDraft', calls.discardAdaptationDraft, () => draft),
  revertDraft: (draft: Draft, version: bigint) =>
    runWorkspaceAction('adaptation.revertDraft', calls.revertAdaptationDraft, () => ({ ...draft, version })),
  togglePreview: (draft: Draft, enabled: boolean) =>
    runWorkspaceAction('adaptation.togglePreview', calls.toggleAdaptationPreview, () => ({
      ...draft,
      enabled,
    })),
  setPublishedEnabled: (draft: Draft, enabled: boolean) =>
    runWorkspaceAction('adaptation.setPublishedEnabled', calls.setPublishedAdaptationEnabled, () => ({
      ...draft,
      enabled,
    })),
}

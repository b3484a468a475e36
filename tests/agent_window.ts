import '../app/main.tsx'
import { agentWorkspaceRepository } from '../app/ai/agent/workspace/agent_workspace_repository.ts'
import type { StreamListener } from '../app/core_bridge/runtime/core_link.ts'
import { type AgentTabClaim, AgentTabLifecycleEventDto } from '../protocol/agent_workspace.ts'

/** The browser with assistants that do what a test says. What the person decides is written down. */
const events = AgentTabLifecycleEventDto.of
const listening = Promise.withResolvers<StreamListener<AgentTabLifecycleEventDto>>()
const claims = new Map<string, AgentTabClaim>()

const testAgents = {
  decided: [] as string[],

  async claim(tabId: string, phase: string, actionText?: string, taskId = 'task'): Promise<void> {
    const claim = {
      tabId,
      windowId: '',
      taskId,
      threadId: '',
      phase,
      actionText,
      claimedAtMs: 0,
      changedAtMs: 0,
    }
    claims.set(tabId, claim)
    ;(await listening.promise).item(events.claimChanged({ claim }))
  },

  async release(tabId: string): Promise<void> {
    claims.delete(tabId)
    ;(await listening.promise).item(events.claimRemoved({ tabId }))
  },

  async present(tabId: string): Promise<void> {
    ;(await listening.promise).item(events.presentationRequested({ tabId }))
  },
}
export type TestAgents = typeof testAgents
Object.assign(globalThis, { testAgents })

const done = { outcome: 'success', value: undefined } as const
const decide = (what: string) => async (tabId: string) => {
  testAgents.decided.push(`${what} ${tabId}`)
  return done
}
Object.assign(agentWorkspaceRepository, {
  followEvents: async (listener: StreamListener<AgentTabLifecycleEventDto>) => {
    listening.resolve(listener)
    return () => {}
  },
  getState: async () => ({ ...done, value: { tabs: [], claims: [...claims.values()] } }),
  reportUserFocus: async () => done,
  release: decide('release'),
  takeOver: decide('take over'),
  returnTab: decide('return'),
})

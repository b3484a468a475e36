import type { WorkspaceStores } from '../../workspace/stores.ts'
import { createWindow } from '../../workspace/windows.ts'

/** The one in which assistants open their tabs. It bears no name: its type says in every language what it is. */
export function findAgentWindow(stores: WorkspaceStores): number | undefined {
  const sql = "SELECT id FROM browser_window WHERE type = 'agent' ORDER BY id DESC LIMIT 1"
  return stores.ordinary.get<{ id: number }>(sql)?.id
}

export function agentWindowId(stores: WorkspaceStores): number {
  return findAgentWindow(stores) ?? createWindow(stores, { type: 'agent' })
}

import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { generalAgentId } from '../core/ai/providers/agents.ts'
import { providerRow, readAgents, readModels } from '../core/ai/providers/configuration.ts'
import { ownerOf } from '../core/ai/providers/providers.ts'
import { KeyVault } from '../core/runtime/key_vault.ts'
import '../core/ai/assistants.ts'
import { Database } from '../core/runtime/database.ts'
import { defaultFolder } from '../host/profile.ts'
import type { AgentPerson, ProviderToUse } from '../tests/agent_person.ts'
import type { AgentSites } from '../tests/agent_sites/agent_sites.ts'
import { type AgentTask, agentTasks } from '../tests/agent_sites/tasks.ts'
import type { Bench } from './bench.ts'

const longestTaskMs = 5 * 60_000

export const agentTaskBenches: Bench[] = [
  {
    name: 'tasks that the assistant solves with your own model',
    unit: `of ${agentTasks.length}`,
    aim: 'all',
    isOnRequest: true,
    run: solvedTasks,
  },
]

/** Costs money: all questions go to the provider that the person uses every day. */
async function solvedTasks(): Promise<number[]> {
  const model = await ownModel()
  const ends: (() => unknown)[] = []
  const test = { after: (end: () => unknown) => void ends.push(end) }
  const { startAgentSites } = await import('../tests/agent_sites/agent_sites.ts')
  const { newProfile, openTestBrowser } = await import('../tests/test_browser.ts')
  const { AgentPerson, storeModel } = await import('../tests/agent_person.ts')
  const sites = await startAgentSites(test)
  const profile = newProfile()
  await storeModel(profile, model)
  const person = new AgentPerson(await openTestBrowser(test, { profile, size: { width: 1280, height: 800 } }))
  let solved = 0
  for (const task of agentTasks) if (await isSolved(task, person, sites)) solved++
  for (const end of ends.reverse()) await end()
  return [solved]
}

async function isSolved(task: AgentTask, person: AgentPerson, sites: AgentSites): Promise<boolean> {
  const begun = performance.now()
  const limit = new Promise<string>((resolve) => setTimeout(resolve, longestTaskMs, 'not in time').unref())
  const trouble = await Promise.race([person.haveDone(task).catch(String), limit])
  if (trouble) await person.stop()
  const isDone = isDeepStrictEqual(task.found({ sites, bookmarks: person.bookmarks() }), task.wanted)
  const { steps, tokens } = person.lastRuns()
  const seconds = ((performance.now() - begun) / 1000).toFixed(1)
  const figures = `${steps} steps, ${tokens} tokens, ${seconds} s`
  console.log(
    `  ${isDone ? 'solved' : 'NOT SOLVED'}: ${task.name} (${figures})${trouble ? `: ${trouble}` : ''}`,
  )
  return isDone
}

/** As it is set up in the person's profile, or in that of `VEXLAN_PROFILE`. */
async function ownModel(): Promise<ProviderToUse> {
  const support = join(resolve(process.env.VEXLAN_PROFILE ?? defaultFolder()), 'support')
  const path = join(support, 'vexlan.sqlite')
  if (!existsSync(path)) throw new Error(`there is no profile with a model: ${path}`)
  const db = new Database(path)
  const chosen = readAgents(db).find(({ id }) => id === generalAgentId)
  const model = readModels(db).find(({ id }) => id === chosen?.modelId)
  const row = model && providerRow(db, model.providerId)
  db.close()
  if (!model || !row) throw new Error('the assistant has no model yet: choose one in the settings')
  const { id, protocol, base_url } = row
  const baseUrl = base_url ?? undefined
  const vault = new KeyVault(support, { usesSystemStore: true })
  const apiKey = await vault.open(row.sealed_key, ownerOf({ id, name: '', protocol, baseUrl, apiKey: '' }))
  return { provider: { protocol, baseUrl, apiKey }, model: model.providerModel }
}

import { atom } from 'jotai'
import { store } from '../../../platform/store.ts'
import { readSupportTextFile, writeSupportTextFile } from '../../../platform/support_files.ts'

const fileName = 'agent_setup_completed_preference'
const completed = 'completed'

const isCompletedProvider = atom<boolean>()
isCompletedProvider.onMount = () => {
  if (store.get(isCompletedProvider) === undefined) void load()
}

/** Whether the setup guide has been finished or skipped. None until that is known. */
export const agentSetupProvider = atom((get) => get(isCompletedProvider))

async function load(): Promise<void> {
  const text = await readSupportTextFile(fileName)
  store.set(isCompletedProvider, (known) => known ?? text === completed)
}

/** For good, even when every provider is removed later. */
export async function markAgentSetupCompleted(): Promise<void> {
  store.set(isCompletedProvider, true)
  await writeSupportTextFile(fileName, completed)
}

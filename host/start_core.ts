import type { Server } from 'node:net'
import { join } from 'node:path'
import { CoreThread } from './core_thread.ts'
import { downloadsFolderOf, partFolderOf } from './downloaded_files.ts'
import type { Profile } from './profile.ts'
import { readRelease } from './release.ts'
import { feedbackServiceOf, readServices, serviceAddresses } from './services.ts'

/** The local user; an account is something else. */
const localUser = '00000000-0000-0000-0000-000000000001'

export type StartedCore = ReturnType<typeof startCore>

/** The first document waits for it, so it begins before everything else around the engine is there. */
export function startCore(profile: Profile, feedback: Server, isProfileChosen: boolean) {
  const identity = readRelease()
  const named = readServices(profile.support)
  const services = serviceAddresses(named)
  const downloads = downloadsFolderOf(profile, isProfileChosen)
  const partFolder = partFolderOf(profile, downloads)
  const core = new CoreThread({
    ...identity,
    feedbackService: feedbackServiceOf(services, feedback),
    supportFolder: profile.support,
    partFolder,
    start: { dbPath: join(profile.support, 'vexlan.sqlite'), userUuid: localUser },
  })
  return { core, identity, named, services, downloads, partFolder }
}

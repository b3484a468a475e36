import { once } from 'node:events'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { type MeasuredStorage, profileStorage } from '../protocol/profile_storage.ts'
import type { Channels } from './channels.ts'
import { snapshotFolder } from './local_storage.ts'
import type { Profile } from './profile.ts'

export function serveProfileStorage(channels: Channels, profile: Profile): void {
  channels.serve(profileStorage.measure, async () => {
    const thread = new Worker(new URL('local_storage_thread.ts', import.meta.url), { workerData: profile })
    const [measured] = await once(thread, 'message')
    return measured as MeasuredStorage
  })
  channels.serve(profileStorage.removeSnapshots, () =>
    rm(join(profile.support, snapshotFolder), { recursive: true, force: true }),
  )
}

import { freeBytes, type Profile } from '../profile.ts'
import { readRelease } from '../release.ts'
import { readServices } from '../services.ts'
import { SupportFiles } from '../support_files.ts'
import { Telemetry } from './telemetry.ts'

/** The person reads of it in the terminal; the log and those whom they have named hear of it here. Never fails. */
export async function tellOfFailedStart(
  profile: Profile,
  windowFolder: string,
  error: unknown,
): Promise<void> {
  try {
    // The log would speak of itself in the terminal, before the reason.
    if (freeBytes(profile) === 0) return
    const telemetry = new Telemetry({
      supportFolder: profile.support,
      windowFolder,
      files: new SupportFiles(profile.support),
      services: readServices(profile.support),
      release: readRelease(),
    })
    telemetry.log.log('fatal', 'app_startup_failed', { scope: 'AppStartup', error })
    await telemetry.close()
  } catch {}
}

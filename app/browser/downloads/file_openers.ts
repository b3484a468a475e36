import { FeatureDoor } from '../../platform/feature_door.ts'

interface FileOpener {
  /** By the name of the downloaded file. */
  readonly takes: (path: string) => boolean
  /** Only where the system has no program for it. */
  readonly isSpare?: boolean
  /** Tells by itself what has not worked. */
  readonly open: (path: string) => Promise<void>
}

/** Who opens a downloaded file in the place of the system's own program for it. */
export const fileOpeners = new FeatureDoor<'extensionPackage' | 'pdf', FileOpener>([
  'extensionPackage',
  'pdf',
])

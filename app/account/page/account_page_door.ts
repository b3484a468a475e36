import type { ComponentType } from 'react'
import type { pushPage } from '../../design/routes/pages.ts'
import { FeatureDoor } from '../../platform/feature_door.ts'

interface AccountService {
  /** On the person's pass: how it stands, and the way to it. */
  readonly Pill: ComponentType<{ readonly onOpen: () => void }>
  /** Across the foot of the page. */
  readonly Dock: ComponentType<{ readonly onOpen: () => void }>
  /** Shows it over the account page. Further pages open with `push`. */
  readonly open: (push: typeof pushPage) => void
  /** Ends what goes on in the person's name. Never fails. */
  readonly beforeSignOut: () => Promise<void>
}

/** What the account is good for. */
export const accountServices = new FeatureDoor<'cloudSync', AccountService>(['cloudSync'])

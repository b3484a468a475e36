import { world } from '../world.ts'
import { allFields } from './form_fields.ts'
import type { Surroundings } from './framed_editors.ts'
import { holdsPassword } from './secret_text.ts'

/**
 * Many forms let people and dates be picked in a window or frame of their own, whose scripts fill in the form. Told before
 * the page does so: such a window closes at once.
 */
export function tellActBeside(): void {
  // The form couldn't tell a password from a name.
  if (holdsPassword(allFields())) return
  tellFrames(top)
  tellFrames((top?.opener as Window | null)?.top)
}

function tellFrames(page: Window | null | undefined): void {
  if (!page) return
  if (page !== window) void tell(page)
  for (let index = 0; index < page.length; index++) tellFrames(page[index])
}

async function tell(other: Surroundings): Promise<void> {
  try {
    await other.vexlanLink?.answer('actedBeside', null)
  } catch {
    // Another site's, whose fields this one can't fill in.
  }
}

export function onActedBeside(react: () => void): void {
  world.answer('actedBeside', react)
}

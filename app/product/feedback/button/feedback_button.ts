import { atom } from 'jotai'
import { store } from '../../../platform/store.ts'
import { readSupportTextFile, writeSupportTextFile } from '../../../platform/support_files.ts'

const fileName = 'feedback_floating_button_enabled'
const enabled = atom<boolean>()

/** Whether the floating button is wanted; unknown until it has been read. */
export const feedbackButtonProvider = atom((get) => get(enabled))

export async function loadFeedbackButtonPreference(): Promise<void> {
  const stored = await readSupportTextFile(fileName).catch(() => undefined)
  store.set(enabled, stored !== 'false')
}

/** Fails when it can't be stored, and the button then stays as it was. */
export async function saveFeedbackButtonPreference(isEnabled: boolean): Promise<void> {
  await writeSupportTextFile(fileName, String(isEnabled))
  store.set(enabled, isEnabled)
}

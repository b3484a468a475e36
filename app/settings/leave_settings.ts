import { storeEdits } from './edits/setting_edits.ts'
import { removeSettingsMessage, showSaveFailure } from './settings_message.ts'

/** What can't be stored stays in sight, to be tried again. */
export async function leaveSettings(close: () => void): Promise<void> {
  if (!(await storeEdits())) return showSaveFailure()
  removeSettingsMessage()
  close()
}

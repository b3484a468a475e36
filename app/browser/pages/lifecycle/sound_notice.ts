import { VolumeX } from 'lucide-react'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { pair } from '../../../l10n/l10n.ts'
import { savePreference } from '../../../settings/preferences/preference_store.ts'

let isTold = false

/** Somebody has left a lecture for their notes, and hears it no longer. Once is enough for whoever wants it so. */
export function tellOfSilence(): void {
  if (isTold) return
  isTold = true
  showBrowserToast(VolumeX, pair('切换标签页后，声音会停止', 'Sound stops while you are in another tab'), {
    action: {
      label: pair('继续播放', 'Keep Playing'),
      testId: 'background-audio-allow',
      onPressed: () => void savePreference('backgroundAudioAllowed', true),
    },
  })
}

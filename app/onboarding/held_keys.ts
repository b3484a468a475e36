import { windowCommands } from '../../protocol/window_keys.ts'
import { onWindowCommand } from '../browser/pages/window_keys/window_keys.ts'
import { store } from '../platform/store.ts'
import { consentProvider } from './consent.ts'

/** They show nothing of the web and change nothing. */
const harmless = new Set(['zoomIn', 'zoomOut', 'resetZoom', 'openDeveloperTools', 'closeWindow'])

/** Before anybody has agreed to the terms, no key of the browser leads past them. */
export function holdKeysUntilConsent(): void {
  if (store.get(consentProvider)) return
  const held = new Set(windowCommands(false).values()).difference(harmless)
  const releases = [...held].map((command) => onWindowCommand(command, () => {}))
  const end = store.sub(consentProvider, () => {
    for (const release of releases) release()
    end()
  })
}

export interface HapticsPreferences {
  readonly hapticsEnabled: boolean
  readonly hapticsIntensity: 'light' | 'medium' | 'heavy'
}

/** How long the vibrator runs. A device without one does nothing. */
const impactMs = { light: 10, medium: 20, heavy: 35 } as const
const selectionClickMs = 5

let readPreferences = (): HapticsPreferences => ({ hapticsEnabled: true, hapticsIntensity: 'medium' })

/** The design kit knows no preferences: the window says here where they are read. */
export function readHapticsPreferencesFrom(read: () => HapticsPreferences): void {
  readPreferences = read
}

/** What a control gives when something happened under the finger: a menu opened, a row was lifted. */
export function playPreferenceHaptic(): void {
  const { hapticsEnabled, hapticsIntensity } = readPreferences()
  if (hapticsEnabled) vibrate(impactMs[hapticsIntensity])
}

/** The faint click while a finger slides over choices. */
export function playSelectionHaptic(): void {
  if (readPreferences().hapticsEnabled) vibrate(selectionClickMs)
}

function vibrate(durationMs: number): void {
  globalThis.navigator?.vibrate?.(durationMs)
}

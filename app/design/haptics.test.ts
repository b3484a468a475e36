import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type HapticsPreferences, playPreferenceHaptic, readHapticsPreferencesFrom } from './haptics.ts'

test('an impact is as strong as the person wants it, and none comes when haptics are off', () => {
  const vibrations: number[] = []
  Object.defineProperty(globalThis.navigator, 'vibrate', { value: (ms: number) => vibrations.push(ms) })
  playPreferenceHaptic()
  const preferences: HapticsPreferences[] = [
    { hapticsEnabled: true, hapticsIntensity: 'light' },
    { hapticsEnabled: true, hapticsIntensity: 'medium' },
    { hapticsEnabled: true, hapticsIntensity: 'heavy' },
    { hapticsEnabled: false, hapticsIntensity: 'heavy' },
  ]
  for (const chosen of preferences) {
    readHapticsPreferencesFrom(() => chosen)
    playPreferenceHaptic()
  }
  const [byDefault, light, medium, heavy] = vibrations as [number, number, number, number]
  assert.equal(vibrations.length, 4)
  assert.equal(byDefault, medium)
  assert.ok(light < medium && medium < heavy)
})

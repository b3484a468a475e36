import { applyGlassStyle } from '../design/surface/glass_style.ts'
import { startRecord } from '../platform/start_record.ts'
import { loadPreferenceValue, preferenceStore } from '../settings/preferences/preference_store.ts'

const keys = ['glassStyle', 'glassQuality', 'glassTransparency'] as const

/** Shows the stored style with the first frame, and every later choice at once. */
export function followGlassStyle(): void {
  applyGlassStyle({ style: startRecord.files.glassStyle?.trim() === 'liquid' ? 'liquid' : 'classic' })
  const show = () =>
    applyGlassStyle({
      style: preferenceStore.read('glassStyle'),
      quality: preferenceStore.read('glassQuality'),
      transparency: preferenceStore.read('glassTransparency'),
    })
  for (const key of keys) preferenceStore.watch(key, show)
  void Promise.all(keys.map((key) => loadPreferenceValue(key))).then(show)
}

import {
  type PreferenceKey,
  type PreferenceValue,
  preferenceProvider,
  savePreference,
} from '../preferences/preference_store.ts'
import { preferenceTable } from '../preferences/preference_table.ts'
import { EditedSetting } from './setting_edits.ts'

export function preferenceSetting<K extends PreferenceKey>(key: K): EditedSetting<PreferenceValue<K>> {
  return new EditedSetting<PreferenceValue<K>>({
    stored: preferenceProvider(key),
    default: preferenceTable[key].default as PreferenceValue<K>,
    write: async (value) => (await savePreference(key, value)).outcome === 'success',
  })
}

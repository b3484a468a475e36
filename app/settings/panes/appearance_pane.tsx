import { useAtomValue } from 'jotai'
import { GlassTransparencySlider } from '../../design/surface/GlassTransparencySlider.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { themeModeProvider, themeModes } from '../../platform/theme_mode.ts'
import {
  type PreferenceKey,
  type PreferenceValue,
  savePreference,
  usePreference,
} from '../preferences/preference_store.ts'
import { settingsRows } from '../settings_door.ts'
import { showSaveFailure } from '../settings_message.ts'
import { setAppThemeMode } from '../theme_choice.ts'
import { EnumerationRow } from './EnumerationRow.tsx'
import { SwitchRow } from './SwitchRow.tsx'

const fieldTexts = () => currentTranslations().settings.fields

settingsRows.add('themeMode', {
  Row: ThemeModeRow,
  searchWords() {
    const { title, light, dark } = fieldTexts().themeMode
    return [title, light, dark]
  },
  reset: () => setAppThemeMode('system'),
})
settingsRows.add('glassStyle', { Row: GlassStyleRow, searchWords: () => [fieldTexts().glassStyle.title] })
settingsRows.add('glassQuality', {
  Row: GlassQualityRow,
  searchWords: () => [fieldTexts().glassQuality.title],
})
settingsRows.add('glassTransparency', {
  Row: GlassTransparencyRow,
  standsAlone: true,
  searchWords: () => [fieldTexts().glassTransparency.title],
})
settingsRows.add('disableDesktopLayout', {
  Row: DisableDesktopLayoutRow,
  searchWords: () => [fieldTexts().disableDesktopLayout.title],
})

/** What changes the look is stored with the change: the person sees it at once. */
async function saveAtOnce<K extends PreferenceKey>(key: K, value: PreferenceValue<K>): Promise<void> {
  if ((await savePreference(key, value)).outcome !== 'success') showSaveFailure()
}

function ThemeModeRow() {
  const texts = useTexts().settings.fields.themeMode
  return (
    <EnumerationRow
      field={{
        key: 'theme_mode',
        label: texts.title,
        enumeration: 'ThemeMode',
        members: themeModes,
        current: useAtomValue(themeModeProvider),
        defaultMember: 'system',
        labelOf: (mode) => texts[mode],
      }}
      onChosen={setAppThemeMode}
    />
  )
}

function GlassStyleRow() {
  const texts = useTexts().settings.fields.glassStyle
  return (
    <EnumerationRow
      field={{
        key: 'glass_style',
        label: texts.title,
        enumeration: 'BrowserGlassStyle',
        members: ['liquid', 'classic'],
        current: usePreference('glassStyle'),
        defaultMember: 'classic',
        labelOf: (style) => texts[style],
      }}
      onChosen={(style) => void saveAtOnce('glassStyle', style)}
    />
  )
}

function GlassQualityRow() {
  const texts = useTexts().settings.fields.glassQuality
  const quality = usePreference('glassQuality')
  if (usePreference('glassStyle') !== 'liquid') return undefined
  return (
    <EnumerationRow
      field={{
        key: 'glass_quality',
        label: texts.title,
        enumeration: 'GlassQuality',
        members: ['premium', 'standard', 'minimal'],
        current: quality,
        defaultMember: 'standard',
        labelOf: (each) => texts[each],
      }}
      onChosen={(each) => void saveAtOnce('glassQuality', each)}
    />
  )
}

function GlassTransparencyRow() {
  const transparency = usePreference('glassTransparency')
  if (usePreference('glassStyle') !== 'liquid') return undefined
  return (
    <GlassTransparencySlider
      transparency={transparency}
      onChange={(chosen) => saveAtOnce('glassTransparency', chosen)}
    />
  )
}

function DisableDesktopLayoutRow() {
  const texts = useTexts().settings.fields.disableDesktopLayout
  return (
    <SwitchRow
      {...texts}
      value={usePreference('layoutMode') === 'forceMobile'}
      onChanged={(isDisabled) => void saveAtOnce('layoutMode', isDisabled ? 'forceMobile' : 'automatic')}
      switchKey="browser-settings-disable-desktop-layout"
    />
  )
}

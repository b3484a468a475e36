import { useAtomValue } from 'jotai'
import { SettingsFieldRow } from '../../design/form/SettingsFieldRow.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { appLanguagePreferences, appLanguageProvider, setAppLanguage } from '../app_language.ts'
import { preferenceSetting } from '../edits/preference_setting.ts'
import { settingsRows } from '../settings_door.ts'
import { EnumerationRow } from './EnumerationRow.tsx'

const userAgent = preferenceSetting('userAgent')
const hapticsEnabled = preferenceSetting('hapticsEnabled')
const hapticsIntensity = preferenceSetting('hapticsIntensity')
const fieldTexts = () => currentTranslations().settings.fields

settingsRows.add('language', {
  Row: LanguageRow,
  searchWords: () => [fieldTexts().language.title],
  reset: () => setAppLanguage('system'),
})
settingsRows.add('userAgent', {
  Row: UserAgentRow,
  searchWords: () => [fieldTexts().contentPreference.title],
  reset: userAgent.reset,
})
settingsRows.add('hapticsEnabled', {
  Row: HapticsRow,
  searchWords: () => [fieldTexts().haptics.title],
  reset: hapticsEnabled.reset,
})
settingsRows.add('hapticsIntensity', {
  Row: HapticsIntensityRow,
  searchWords: () => [fieldTexts().haptics.intensityTitle],
  reset: hapticsIntensity.reset,
})

function LanguageRow() {
  const texts = useTexts().settings.fields.language
  return (
    <EnumerationRow
      field={{
        key: 'language',
        label: texts.title,
        enumeration: 'AppLanguagePreference',
        members: appLanguagePreferences,
        current: useAtomValue(appLanguageProvider),
        defaultMember: 'system',
        labelOf: (language) => texts[language],
      }}
      onChosen={setAppLanguage}
    />
  )
}

/** The desktop layout has a profile of its own, so that one is no choice here. */
function UserAgentRow() {
  const texts = useTexts().settings.fields.contentPreference
  const current = useAtomValue(userAgent.provider)
  return (
    <EnumerationRow
      field={{
        key: 'user_agent',
        label: texts.title,
        description: texts.subtitle,
        enumeration: 'BrowserUserAgentPreference',
        members: ['mobile', 'compatible'],
        current: current === 'compatible' ? current : 'mobile',
        defaultMember: 'mobile',
        labelOf: (profile) => texts[profile],
      }}
      onChosen={userAgent.set}
    />
  )
}

function HapticsRow() {
  const texts = useTexts().settings.fields.haptics
  const isOn = useAtomValue(hapticsEnabled.provider)
  const strength = texts[useAtomValue(hapticsIntensity.provider)]
  const description = isOn ? texts.enabledSubtitle({ strength }) : texts.disabledSubtitle
  return (
    <SettingsFieldRow
      field={{ key: 'haptics_enabled', kind: 'switcher', label: texts.title, description }}
      value={isOn}
      onChanged={(value) => hapticsEnabled.set(value === true)}
    />
  )
}

function HapticsIntensityRow() {
  const texts = useTexts().settings.fields.haptics
  const intensity = useAtomValue(hapticsIntensity.provider)
  if (!useAtomValue(hapticsEnabled.provider)) return undefined
  return (
    <EnumerationRow
      field={{
        key: 'haptics_intensity',
        label: texts.intensityTitle,
        description: texts[`${intensity}Subtitle`],
        enumeration: 'BrowserHapticsIntensityPreference',
        members: ['light', 'medium', 'heavy'],
        current: intensity,
        defaultMember: 'medium',
        labelOf: (each) => texts[each],
      }}
      onChosen={hapticsIntensity.set}
    />
  )
}

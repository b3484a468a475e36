import { useAtomValue } from 'jotai'
import { SettingsFieldRow } from '../../design/form/SettingsFieldRow.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { preferenceSetting } from '../edits/preference_setting.ts'
import { settingsRows } from '../settings_door.ts'

const reduceMotion = preferenceSetting('reduceMotion')

settingsRows.add('reduceMotion', {
  Row: ReduceMotionRow,
  searchWords: () => [currentTranslations().settings.fields.reduceMotion.title],
  status(get) {
    const { motionReduced, motionStandard } = currentTranslations().settings.dashboard
    return get(reduceMotion.provider) ? motionReduced : motionStandard
  },
  reset: reduceMotion.reset,
})

function ReduceMotionRow() {
  const { title, subtitle } = useTexts().settings.fields.reduceMotion
  return (
    <SettingsFieldRow
      field={{ key: 'reduce_motion', kind: 'switcher', label: title, description: subtitle }}
      value={useAtomValue(reduceMotion.provider)}
      onChanged={(value) => reduceMotion.set(value === true)}
    />
  )
}

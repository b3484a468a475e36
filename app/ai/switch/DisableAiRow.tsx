import { useAtomValue } from 'jotai'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { SwitchRow } from '../../settings/panes/SwitchRow.tsx'
import { settingsRows } from '../../settings/settings_door.ts'
import { showSaveFailure } from '../../settings/settings_message.ts'
import { aiAgentAvailable, setAiEnabled } from './ai_switch.ts'

settingsRows.add('disableAi', {
  Row: DisableAiRow,
  searchWords: () => [currentTranslations().settings.fields.disableAi.title],
  status(get) {
    const { aiOn, aiOff } = currentTranslations().settings.dashboard
    return get(aiAgentAvailable) ? aiOn : aiOff
  },
})

function DisableAiRow() {
  const { title, subtitle } = useTexts().settings.fields.disableAi
  const isEnabled = useAtomValue(aiAgentAvailable)
  const change = async (isDisabled: boolean) => {
    if (isDisabled && !(await confirmDisabling())) return
    if ((await setAiEnabled(!isDisabled)).outcome === 'failure') showSaveFailure()
  }
  return (
    <SwitchRow
      {...{ title, subtitle }}
      value={!isEnabled}
      onChanged={(isDisabled) => void change(isDisabled)}
      switchKey="browser-settings-disable-ai"
    />
  )
}

function confirmDisabling(): Promise<boolean> {
  return showGlassConfirmDialog(
    () => {
      const texts = currentTranslations().settings.fields.disableAi
      return {
        title: texts.confirmTitle,
        message: texts.confirmMessage,
        cancel: { label: currentTranslations().agentSettings.cancel, testId: 'browser-disable-ai-cancel' },
        confirm: { label: texts.confirm, testId: 'browser-disable-ai-confirm' },
      }
    },
    { id: 'disable-ai-confirm' },
  )
}

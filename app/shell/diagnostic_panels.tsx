import { type PrimitiveAtom, useAtom } from 'jotai'
import { lifecycleConsoleProvider } from '../browser/pages/lifecycle/lifecycle_journal.ts'
import { currentTranslations, useTexts } from '../l10n/l10n.ts'
import { store } from '../platform/store.ts'
import { SwitchRow } from '../settings/panes/SwitchRow.tsx'
import { settingsRows } from '../settings/settings_door.ts'
import { performancePanelProvider } from '../telemetry/performance/performance_panel.ts'

/** The switches of what lies over the window for those who look into it. */
const panels = {
  performancePanel: { provider: performancePanelProvider, texts: 'performanceMonitor' },
  lifecycleConsole: { provider: lifecycleConsoleProvider, texts: 'webViewLifecycleMonitor' },
} as const

for (const id of ['performancePanel', 'lifecycleConsole'] as const) {
  const { provider, texts } = panels[id]
  settingsRows.add(id, {
    Row: () => <PanelSwitch provider={provider} texts={texts} />,
    searchWords: () => [currentTranslations().settings.advanced[texts].title],
    reset: () => store.set(provider, false),
  })
}

interface PanelSwitchProps {
  readonly provider: PrimitiveAtom<boolean>
  readonly texts: (typeof panels)[keyof typeof panels]['texts']
}

function PanelSwitch({ provider, texts }: PanelSwitchProps) {
  const [isOn, setIsOn] = useAtom(provider)
  const { title, subtitle } = useTexts().settings.advanced[texts]
  return (
    <SwitchRow
      title={title}
      subtitle={subtitle}
      value={isOn}
      onChanged={setIsOn}
      switchKey={`settings-${texts}`}
    />
  )
}

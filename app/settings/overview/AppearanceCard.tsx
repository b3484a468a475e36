import { useAtomValue } from 'jotai'
import { Contrast } from 'lucide-react'
import { SegmentedTabStrip } from '../../design/controls/SegmentedTabStrip.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { themeModeProvider } from '../../platform/theme_mode.ts'
import { setAppThemeMode } from '../theme_choice.ts'
import styles from './cards.module.css'

const modes = ['light', 'dark', 'system'] as const

/** The theme, changed in place; the upper part leads to everything else about the look. */
export function AppearanceCard({ onOpen }: { readonly onOpen: () => void }) {
  const { dashboard, fields } = useTexts().settings
  const current = useAtomValue(themeModeProvider)
  const labels = { light: fields.themeMode.light, dark: fields.themeMode.dark, system: dashboard.auto }
  return (
    <div className={styles.card}>
      <PressableBox
        className={styles.top}
        borderRadius={12}
        onTap={onOpen}
        data-testid="settings-dashboard-appearance"
      >
        <span className={styles.caption}>
          <Contrast aria-hidden size={17} />
          {dashboard.appearanceMode}
        </span>
        <span className={styles.mode}>{fields.themeMode[current]}</span>
      </PressableBox>
      <SegmentedTabStrip
        label={dashboard.appearanceMode}
        height={30}
        cornerRadius={15}
        segments={modes.map((mode) => ({ label: labels[mode], key: `settings-theme-${mode}` }))}
        selectedIndex={modes.indexOf(current)}
        onChanged={(chosen) => setAppThemeMode(modes[chosen] ?? 'system')}
      />
    </div>
  )
}

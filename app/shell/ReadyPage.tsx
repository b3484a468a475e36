import { useAtomValue } from 'jotai'
import { ownPages } from '../browser/tabs/OwnPage.tsx'
import { SegmentedTabStrip } from '../design/controls/SegmentedTabStrip.tsx'
import { pair, useTexts } from '../l10n/l10n.ts'
import { themeModeProvider, themeModes } from '../platform/theme_mode.ts'
import { appLanguagePreferences, appLanguageProvider, setAppLanguage } from './app_language.ts'
import styles from './ReadyPage.module.css'
import { setAppThemeMode } from './theme_choice.ts'

/** Stands where the start page will be. */
ownPages.add('home', ReadyPage)

export function ReadyPage() {
  const texts = useTexts()
  const languageNames = { system: pair('跟随系统', 'System'), zh: '简体中文', en: 'English' }
  const themeNames = {
    system: pair('跟随系统', 'System'),
    light: pair('浅色', 'Light'),
    dark: pair('深色', 'Dark'),
  }
  return (
    <main className={styles.page}>
      <img src="/icon.png" alt="" width={88} height={88} />
      <h1>{texts.app.browserName}</h1>
      <Choice
        name="language"
        label={pair('语言', 'Language')}
        options={appLanguagePreferences}
        names={languageNames}
        chosen={useAtomValue(appLanguageProvider)}
        onChoose={setAppLanguage}
      />
      <Choice
        name="theme"
        label={pair('外观', 'Appearance')}
        options={themeModes}
        names={themeNames}
        chosen={useAtomValue(themeModeProvider)}
        onChoose={setAppThemeMode}
      />
    </main>
  )
}

interface ChoiceProps<T extends string> {
  /** The keys of the segments begin with it. */
  readonly name: string
  readonly label: string
  readonly options: readonly T[]
  readonly names: Readonly<Record<T, string>>
  readonly chosen: T
  readonly onChoose: (option: T) => void
}

function Choice<T extends string>({ name, label, options, names, chosen, onChoose }: ChoiceProps<T>) {
  return (
    <section className={styles.choice}>
      <h2>{label}</h2>
      <SegmentedTabStrip
        label={label}
        segments={options.map((option) => ({ label: names[option], key: `${name}-${option}` }))}
        selectedIndex={options.indexOf(chosen)}
        onChanged={(at) => onChoose(options[at] as T)}
      />
    </section>
  )
}

import { useAtomValue } from 'jotai'
import { appLocaleProvider } from '../../l10n/l10n.ts'
import styles from './Gallery.module.css'
import { changeLook, type LookSwitch, lookProvider, lookSwitches } from './gallery_look.ts'
import { sections } from './sections.ts'

/** Every component in its states; with a section's name only that one, without the switches. */
export function Gallery({ section }: { section: string | null }) {
  const locale = useAtomValue(appLocaleProvider)
  const shown = sections.filter(({ name }) => !section || name === section)
  return (
    <main
      key={locale}
      className={styles.page}
      data-gallery-ready={sections.map(({ name }) => name).join(' ')}
    >
      {!section && <Switches />}
      {shown.map(({ name, title, Content, openers }) => (
        <section key={name} id={name} className={styles.section} data-openers={openers?.join(' ')}>
          <h2>{title}</h2>
          <Content />
        </section>
      ))}
    </main>
  )
}

function Switches() {
  const look = useAtomValue(lookProvider)
  return (
    <header className={styles.switches}>
      {Object.entries(lookSwitches).map(([name, choices]) => (
        <label key={name}>
          {name}{' '}
          <select
            value={look[name as LookSwitch]}
            onChange={(event) => changeLook({ [name]: event.target.value })}
          >
            {choices.map((choice) => (
              <option key={choice}>{choice}</option>
            ))}
          </select>
        </label>
      ))}
      <nav>
        {sections.map(({ name, title }) => (
          <a key={name} href={`#${name}`}>
            {title}
          </a>
        ))}
      </nav>
    </header>
  )
}

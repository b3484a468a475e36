import { useTexts } from '../../l10n/l10n.ts'
import styles from './NotesList.module.css'
import type { ReleaseNoteEntry } from './release_notes_json.ts'
import { isNewer, isSameVersion, type ReleaseVersion, releaseVersionDisplayText } from './release_version.ts'
import { sectionIcons } from './section_icons.ts'
import type { ShownNotes } from './shown_notes.ts'
import { useNotesContent } from './use_notes_content.ts'

interface NotesListProps extends Pick<ShownNotes, 'entries' | 'isHistory' | 'upgrade'> {
  readonly currentVersion: ReleaseVersion
}

/** One version after the other, each with what it brought. */
export function NotesList({ entries, isHistory, upgrade, currentVersion }: NotesListProps) {
  const texts = useTexts().releaseNotes
  if (entries.length === 0) return <p className={styles.nothing}>{texts.empty}</p>
  const labels = upgrade && isHistory ? groupLabels(entries, upgrade.from) : []
  const fromVersion = upgrade ? releaseVersionDisplayText(upgrade.from) : ''
  const toVersion = releaseVersionDisplayText(currentVersion)
  const labelTexts = {
    upgrade: texts.upgradeGroup({ fromVersion, toVersion }),
    earlier: texts.earlierHistory,
  }
  return entries.map((entry, at) => {
    const label = labels[at]
    const version = releaseVersionDisplayText(entry.version)
    return (
      <article key={version} className={styles.entry}>
        {label && <p className={styles.label}>{labelTexts[label]}</p>}
        {isHistory ? (
          <h2 className={styles.heading}>
            v{version}
            {isSameVersion(entry.version, currentVersion) && (
              <span className={styles.pill}>{texts.currentBadge}</span>
            )}
          </h2>
        ) : (
          <h2 className={styles.details}>{texts.details}</h2>
        )}
        <Content entry={entry} />
      </article>
    )
  })
}

/** Stand above the first entry of the upgrade, and above the first one before it. */
function groupLabels(entries: readonly ReleaseNoteEntry[], from: ReleaseVersion) {
  const firstEarlier = entries.findIndex(({ version }) => !isNewer(version, from))
  return entries.map((_, at) => {
    if (at === 0) return firstEarlier === 0 ? undefined : 'upgrade'
    return at === firstEarlier ? 'earlier' : undefined
  })
}

function Content({ entry }: { readonly entry: ReleaseNoteEntry }) {
  const { summary, sections } = useNotesContent(entry)
  return (
    <>
      {summary !== '' && <p className={styles.summary}>{summary}</p>}
      {sections.map(({ title, paragraphs, icon }) => {
        const Icon = icon && sectionIcons[icon]
        return (
          <section key={title} className={styles.section}>
            {Icon && <Icon aria-hidden size={30} strokeWidth={1.5} />}
            <h3>{title}</h3>
            {paragraphs.map((paragraph) => (
              <p key={paragraph}>{paragraph}</p>
            ))}
          </section>
        )
      })}
    </>
  )
}

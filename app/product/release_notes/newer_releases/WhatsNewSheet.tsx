import { ArrowRight, ChevronLeft, ChevronRight, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { ReleaseNoteEntry, ReleaseNoteSection } from '../release_notes_json.ts'
import { releaseVersionDisplayText } from '../release_version.ts'
import { sectionIcons } from '../section_icons.ts'
import { useNotesContent } from '../use_notes_content.ts'
import { type UpdateActions, UpdatePanel } from './UpdatePanel.tsx'
import styles from './WhatsNewSheet.module.css'

interface WhatsNewSheetProps extends UpdateActions {
  /** The newest first, and never none. */
  readonly releases: readonly ReleaseNoteEntry[]
}

/** The releases that can be had: first what matters in the newest one, then everything. */
export function WhatsNewSheet({ releases, ...actions }: WhatsNewSheetProps) {
  const texts = useTexts().releaseNotes
  const [showsAll, setShowsAll] = useState(false)
  const dismissEnclosingSheet = useDismissEnclosingSheet()
  return (
    <div className={styles.sheet} data-testid="release-notes-online">
      {/* Each begins at its top. */}
      <div key={String(showsAll)} className={styles.content}>
        {showsAll ? (
          <>
            <PressableBox className={styles.back} borderRadius={12} onTap={() => setShowsAll(false)}>
              <ChevronLeft aria-hidden size={14} />
              {texts.backToHighlights}
            </PressableBox>
            {releases.map((release) => (
              <AllChanges key={releaseVersionDisplayText(release.version)} release={release} />
            ))}
          </>
        ) : (
          <Highlights release={releases[0] as ReleaseNoteEntry} onShowAll={() => setShowsAll(true)} />
        )}
      </div>
      <UpdatePanel {...actions} close={() => void dismissEnclosingSheet()} />
    </div>
  )
}

interface HighlightsProps {
  readonly release: ReleaseNoteEntry
  readonly onShowAll: () => void
}

const highlightCount = 3

function Highlights({ release, onShowAll }: HighlightsProps) {
  const texts = useTexts().releaseNotes
  const { summary, sections } = useNotesContent(release)
  return (
    <>
      <header className={styles.header}>
        <div className={styles.title}>
          <div>
            <h2>{texts.availableTitle}</h2>
            <span className={styles.version}>v{releaseVersionDisplayText(release.version)}</span>
          </div>
          <img src="/icon.png" alt="" width={52} height={52} />
        </div>
        {summary.trim() !== '' && <p>{summary}</p>}
      </header>
      {sections.slice(0, highlightCount).map((section) => (
        <Highlight key={section.title} {...section} onTap={onShowAll} />
      ))}
      <PressableBox
        className={styles.all}
        borderRadius={12}
        onTap={onShowAll}
        data-testid="release-notes-show-all"
      >
        {texts.allChanges}
        <ArrowRight aria-hidden size={14} />
      </PressableBox>
    </>
  )
}

interface HighlightProps extends ReleaseNoteSection {
  readonly onTap: () => void
}

function Highlight({ title, paragraphs, icon, onTap }: HighlightProps) {
  const Icon = icon ? sectionIcons[icon] : Sparkles
  return (
    <PressableBox className={styles.highlight} borderRadius={14} onTap={onTap}>
      <span className={styles.icon}>
        <Icon aria-hidden size={icon ? 28 : 23} strokeWidth={1.5} />
      </span>
      <span className={styles.texts}>
        <span className={styles.name}>{title}</span>
        {paragraphs[0] !== undefined && <span className={styles.detail}>{paragraphs[0]}</span>}
      </span>
      <ChevronRight aria-hidden size={12} />
    </PressableBox>
  )
}

function AllChanges({ release }: { readonly release: ReleaseNoteEntry }) {
  const { summary, sections } = useNotesContent(release)
  return (
    <article className={styles.release}>
      <h2>v{releaseVersionDisplayText(release.version)}</h2>
      {summary !== '' && <p className={styles.summary}>{summary}</p>}
      {sections.map(({ title, paragraphs }) => (
        <section key={title}>
          <h3>{title}</h3>
          {paragraphs.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </section>
      ))}
    </article>
  )
}

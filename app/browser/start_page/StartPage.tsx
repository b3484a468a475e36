import { atom, useAtomValue } from 'jotai'
import { type CSSProperties, memo, useMemo } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { usePreference } from '../../settings/preferences/preference_store.ts'
import { cssColour } from '../chrome/edge_colours.ts'
import { useKeptPlace } from '../tabs/page_memory.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { startPageBackgroundProvider } from './background/background.ts'
import { customizeStartPage } from './customize/customize_start_page.tsx'
import { IntroductionCard } from './introduction/IntroductionCard.tsx'
import styles from './StartPage.module.css'
import { offeredSectionsProvider, startPageHeaderButtons } from './start_page_door.ts'

interface StartPageProps {
  readonly tabId: string
  readonly isOnCard?: boolean
}

/** What a new tab shows. There may be many, and on the cards as many again: what happens to one leaves the others alone. */
export const StartPage = memo(({ tabId, isOnCard = false }: StartPageProps) => {
  const texts = useTexts().browser.bookmarkHome
  const background = useAtomValue(startPageBackgroundProvider)
  const { sections, hidden, hideEditButton } = usePreference('startPage')
  const offered = useAtomValue(offeredSectionsProvider)
  const scroller = useKeptPlace(tabId, 'start page', isOnCard)
  return (
    <div
      className={styles.page}
      data-scheme={background?.scheme}
      data-photo={background?.isPhoto}
      style={background && ({ '--foreground': cssColour(background.text) } as CSSProperties)}
    >
      {background && (
        <img
          className={styles.background}
          src={background.address}
          alt=""
          decoding="sync"
          draggable={false}
          data-testid="start-page-background"
        />
      )}
      <div ref={scroller} className={styles.scroll} data-testid="browser-bookmark-home-scroll">
        <main className={styles.column} aria-label={texts.startPage}>
          <Header tabId={tabId} isOnCard={isOnCard} />
          <IntroductionCard />
          {sections.map((id) => {
            const Section = hidden.has(id) ? undefined : offered.get(id)?.Section
            return (
              Section && (
                <div key={id} className={styles.section} data-testid={`start-page-section-${id}`}>
                  <Section tabId={tabId} />
                </div>
              )
            )
          })}
          {!hideEditButton && (
            <GlassActionButton
              className={styles.edit ?? ''}
              label={texts.editStartPage}
              background="color-mix(in srgb, var(--base-surface) 64%, transparent)"
              contentColour="var(--foreground)"
              data-testid="start-page-edit"
              onPressed={() => void customizeStartPage()}
            />
          )}
        </main>
      </div>
    </div>
  )
})

function Header({ tabId, isOnCard }: Required<StartPageProps>) {
  const isActiveProvider = useMemo(() => atom((get) => get(activeTabIdProvider) === tabId), [tabId])
  const isInFront = useAtomValue(isActiveProvider) && !isOnCard
  const QuickQuestion = startPageHeaderButtons.get('quickQuestion')
  const buttons = startPageHeaderButtons.entries().filter(([id]) => id !== 'quickQuestion')
  return (
    <header className={styles.header}>
      {QuickQuestion && <QuickQuestion isInFront={isInFront} />}
      <span className={styles.buttons}>
        {buttons.map(([id, Button]) => (
          <Button key={id} isInFront={isInFront} />
        ))}
      </span>
    </header>
  )
}

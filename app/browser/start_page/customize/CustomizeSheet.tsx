import { useAtomValue } from 'jotai'
import { Image } from 'lucide-react'
import { useRef, useState } from 'react'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { GlassSwitch } from '../../../design/controls/GlassSwitch.tsx'
import { GroupedRowsCard } from '../../../design/pieces/cards.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { usePreference } from '../../../settings/preferences/preference_store.ts'
import type { StartPageSection } from '../../../settings/preferences/start_page_preference.ts'
import { sayStartPageFailure, updateStartPage } from '../start_page_changes.ts'
import { offeredSectionsProvider } from '../start_page_door.ts'
import { BackgroundGrid } from './BackgroundGrid.tsx'
import styles from './CustomizeSheet.module.css'
import { SectionOrder } from './SectionOrder.tsx'

/** One change after the other; what is pressed meanwhile does nothing. */
export type ChangeStartPage = (change: () => Promise<OperationResult<void>>) => Promise<void>

/** Everything here is stored and seen at once. */
export function CustomizeSheet() {
  const texts = useTexts().browser.bookmarkHome
  const { sections, hidden, backgroundEnabled } = usePreference('startPage')
  const [isBusy, setBusy] = useState(false)
  const isChanging = useRef(false)
  const change: ChangeStartPage = async (begin) => {
    if (isChanging.current) return
    isChanging.current = true
    setBusy(true)
    try {
      await sayStartPageFailure(begin())
    } finally {
      isChanging.current = false
      setBusy(false)
    }
  }

  const offeredSections = useAtomValue(offeredSectionsProvider)
  const offered = sections.filter((section) => offeredSections.has(section))
  const showSection = (section: StartPageSection, isShown: boolean) => {
    const others = [...hidden].filter((each) => each !== section)
    return change(() => updateStartPage({ hidden: new Set(isShown ? others : [...others, section]) }))
  }
  const order = (ordered: readonly StartPageSection[]) =>
    // Those that nobody sees keep their order, behind the others.
    change(() => updateStartPage({ sections: [...new Set([...ordered, ...sections])] }))

  return (
    <div className={styles.sheet} data-testid="customize-start-page">
      <GroupedRowsCard>
        <SectionOrder sections={offered} hidden={hidden} onOrdered={order} onShown={showSection} />
      </GroupedRowsCard>
      <GroupedRowsCard className={styles.background ?? ''}>
        <div className={styles.title}>
          <Image aria-hidden size={20} />
          <span>{texts.backgroundImage}</span>
          <GlassSwitch
            label={texts.backgroundImage}
            value={backgroundEnabled}
            onChanged={
              isBusy ? undefined : (isOn) => void change(() => updateStartPage({ backgroundEnabled: isOn }))
            }
            data-testid="start-page-background-switch"
          />
        </div>
        <BackgroundGrid isBusy={isBusy} change={change} />
      </GroupedRowsCard>
    </div>
  )
}

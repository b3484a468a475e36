import { GripHorizontal } from 'lucide-react'
import { useState } from 'react'
import { GlassSwitch } from '../../../design/controls/GlassSwitch.tsx'
import { OrderableRows } from '../../../design/lists/OrderableRows.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { StartPageSection } from '../../../settings/preferences/start_page_preference.ts'
import { startPageSectionEntries } from '../start_page_door.ts'
import styles from './SectionOrder.module.css'

interface SectionOrderProps {
  readonly sections: readonly StartPageSection[]
  readonly hidden: ReadonlySet<StartPageSection>
  readonly onOrdered: (sections: readonly StartPageSection[]) => Promise<void>
  readonly onShown: (section: StartPageSection, isShown: boolean) => Promise<void>
}

const titleOf = (section: StartPageSection) => startPageSectionEntries.get(section)?.title() ?? ''

/** The sections as rows that can be switched off and put in another order. */
export function SectionOrder({ sections, hidden, onOrdered, onShown }: SectionOrderProps) {
  const texts = useTexts().browser.bookmarkHome
  // Until it is stored, the new order is seen already.
  const [newOrder, setNewOrder] = useState<readonly StartPageSection[]>()
  const order = async (moved: readonly StartPageSection[]) => {
    setNewOrder(moved)
    await onOrdered(moved)
    setNewOrder(undefined)
  }
  return (
    <OrderableRows
      items={newOrder ?? sections}
      onOrdered={(moved) => void order(moved)}
      idOf={(section) => section}
      handleIcon={GripHorizontal}
      handleOf={(section) => ({
        label: `${texts.reorderSections}: ${titleOf(section)}`,
        key: `start-page-move-${section}`,
      })}
      rowClassName={styles.row}
    >
      {(section) => {
        const Icon = startPageSectionEntries.get(section)?.icon
        return (
          <>
            {Icon && <Icon aria-hidden size={20} />}
            <span className={styles.name}>{titleOf(section)}</span>
            <GlassSwitch
              label={titleOf(section)}
              value={!hidden.has(section)}
              onChanged={(isShown) => void onShown(section, isShown)}
              data-testid={`start-page-show-${section}`}
            />
          </>
        )
      }}
    </OrderableRows>
  )
}

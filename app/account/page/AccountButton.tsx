import { CircleUserRound } from 'lucide-react'
import { useState } from 'react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { HeroAnchor } from '../../design/routes/HeroAnchor.tsx'
import { HeroLink } from '../../design/routes/hero_link.ts'
import { openHeroPage } from '../../design/routes/open_hero_page.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { AccountPage } from './AccountPage.tsx'
import { openAccount } from './open_account.tsx'

/** On the start page: the account page grows out of it. */
export function AccountButton() {
  const [link] = useState(() => new HeroLink())
  const [isOpen, setIsOpen] = useState(false)
  const openPage = async () => {
    setIsOpen(true)
    await openHeroPage(link, (page) => <AccountPage onClose={() => page.close()} />, {
      spring: { durationMs: 500, bounce: 0.26 },
    })
    setIsOpen(false)
  }
  return (
    <HeroAnchor link={link} shape={{ radius: 20 }}>
      <CircleIconButton
        icon={CircleUserRound}
        size={40}
        iconSize={24}
        tooltip={useTexts().browser.account.title}
        glassStyle
        data-testid="browser-home-account-button"
        onPressed={isOpen ? undefined : () => openAccount({ openPage })}
      />
    </HeroAnchor>
  )
}

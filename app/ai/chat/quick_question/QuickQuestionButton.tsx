import { useAtomValue } from 'jotai'
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { hasPrivateLookProvider } from '../../../design/overlays/private_look.ts'
import { HeroAnchor } from '../../../design/routes/HeroAnchor.tsx'
import { HeroLink } from '../../../design/routes/hero_link.ts'
import { openHeroPage } from '../../../design/routes/open_hero_page.tsx'
import { type FeatureGuide, FeatureGuideTarget } from '../../../feature_guides/FeatureGuideTarget.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { aiAgentAvailable } from '../../switch/ai_switch.ts'
import { ChatPage } from './ChatPage.tsx'
import styles from './quick_question.module.css'

const quickQuestionGuide: FeatureGuide = {
  key: 'quick_qa',
  title: () => currentTranslations().featureGuides.quickQa.title,
  body: () => currentTranslations().featureGuides.quickQa.description,
  icons: [MessageCircle],
  placement: 'below',
  sideMargin: 22,
}

/** On the start page: the chat grows out of it. */
export function QuickQuestionButton({ isInFront }: { readonly isInFront: boolean }) {
  const [link] = useState(() => new HeroLink())
  const [isOpen, setIsOpen] = useState(false)
  if (!useAtomValue(aiAgentAvailable)) return undefined
  const open = async () => {
    setIsOpen(true)
    await openHeroPage(
      link,
      (page) => (
        <div
          className={styles.page}
          data-private={store.get(hasPrivateLookProvider) || undefined}
          data-testid="quick-qa-page"
        >
          <ChatPage takesKeyboard={store.get(desktopLayoutProvider)} onClose={() => page.close()} />
        </div>
      ),
      { spring: { durationMs: 500, bounce: 0.26 } },
    )
    setIsOpen(false)
  }
  return (
    <FeatureGuideTarget guide={quickQuestionGuide} isEnabled={isInFront}>
      <HeroAnchor link={link} shape={{ radius: 20 }}>
        <GlassActionButton
          label="Vexlan AI"
          height={40}
          cornerRadius={20}
          className={styles.button ?? ''}
          data-testid="quick-qa-button"
          onPressed={isOpen ? undefined : () => void open()}
        />
      </HeroAnchor>
    </FeatureGuideTarget>
  )
}

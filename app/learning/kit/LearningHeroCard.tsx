import { type ReactNode, useState } from 'react'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { HeroAnchor } from '../../design/routes/HeroAnchor.tsx'
import { HeroLink } from '../../design/routes/hero_link.ts'
import { openHeroPage } from '../../design/routes/open_hero_page.tsx'
import { store } from '../../platform/store.ts'

interface LearningHeroCardProps {
  readonly page: () => ReactNode
  /** The content gets a function that puts the page's shape around a part of it. */
  readonly children: (hero: (shape: ReactNode, radius?: number) => ReactNode) => ReactNode
  readonly className?: string | undefined
  readonly 'data-testid'?: string
}

const spring = { durationMs: 650, bounce: 0.33 }

/** A card whose page opens out of a part of it. */
export function LearningHeroCard({ page, children, ...rest }: LearningHeroCardProps) {
  const [link] = useState(() => new HeroLink())
  const open = () => {
    if (!store.get(link.isOpenProvider)) void openHeroPage(link, page, { spring })
  }
  const hero = (shape: ReactNode, radius = 16) => (
    <HeroAnchor
      link={link}
      shape={{ radius, shadowBlur: 18, shadowOffset: 6, shadowOpacity: 0.14 }}
      style={{ height: '100%', borderRadius: radius, overflow: 'clip', background: 'var(--raised-surface)' }}
    >
      {shape}
    </HeroAnchor>
  )
  return (
    <PressableBox {...rest} borderRadius={22} onTap={open}>
      {children(hero)}
    </PressableBox>
  )
}

import { ArrowLeft } from 'lucide-react'
import { useState } from 'react'
import { CircleIconButton } from '../buttons/CircleIconButton.tsx'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { PressableBox } from '../press/PressableBox.tsx'
import { HeroAnchor } from './HeroAnchor.tsx'
import type { HeroPageOptions } from './HeroPage.tsx'
import { HeroLink } from './hero_link.ts'
import { openHeroPage } from './open_hero_page.tsx'

function Routes() {
  return (
    <Example title="A page opens out of a card and closes into it">
      <HeroExample name="Botany" colour="light-dark(#cfe3d0, #33503a)" />
      <HeroExample
        name="Astronomy"
        colour="light-dark(#cdd5ef, #35406b)"
        options={{ spring: { durationMs: 650, bounce: 0.33 }, canBeCaught: true }}
      />
    </Example>
  )
}

interface HeroExampleProps {
  readonly name: string
  readonly colour: string
  readonly options?: HeroPageOptions
}

function HeroExample({ name, colour, options }: HeroExampleProps) {
  const [link] = useState(() => new HeroLink())
  const key = name.toLowerCase()
  const open = () =>
    void openHeroPage(link, (page) => <Page {...{ name, colour }} onBack={page.close} />, options)
  return (
    <HeroAnchor
      link={link}
      shape={{ radius: 18, shadowBlur: 16, shadowOffset: 6, shadowOpacity: 0.12 }}
      data-testid={`hero-card-${key}`}
    >
      <PressableBox
        onTap={open}
        borderRadius={18}
        style={{ width: 150, height: 110, padding: 16, background: colour, fontWeight: 600 }}
      >
        {name}
      </PressableBox>
    </HeroAnchor>
  )
}

function Page({ name, colour, onBack }: Omit<HeroExampleProps, 'options'> & { readonly onBack: () => void }) {
  return (
    <div style={{ height: '100%', background: colour }} data-testid={`hero-page-${name.toLowerCase()}`}>
      <header style={{ display: 'flex', alignItems: 'center', gap: 12, padding: 16 }}>
        <CircleIconButton
          icon={ArrowLeft}
          tooltip="Back"
          data-testid="hero-back"
          onPressed={() => onBack()}
        />
        <h3 style={{ margin: 0 }}>{name}</h3>
      </header>
      <p style={{ padding: '0 20px' }}>Whatever belongs to {name} fills the window now.</p>
    </div>
  )
}

export const routesSection: GallerySection = {
  name: 'routes',
  title: 'Pages',
  Content: Routes,
  openers: ['hero-card-botany'],
}

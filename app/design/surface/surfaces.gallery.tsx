import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { AnimatedValue, linear } from '../motion/motion.ts'
import { DissolveDustEffect } from './DissolveDustEffect.tsx'
import { GlassDecoratedBox } from './GlassDecoratedBox.tsx'
import { GlassPreview } from './GlassPreview.tsx'
import { GlassSurface } from './GlassSurface.tsx'
import { GlassTransparencySlider } from './GlassTransparencySlider.tsx'
import { PageGlowBackdrop, WorkspaceGlowBackdrop } from './glow_backdrops.tsx'
import { TabClaimRim } from './TabClaimRim.tsx'

const sample = { width: 200, height: 120, padding: 16 }

function Surfaces() {
  const [transparency, setTransparency] = useState(0.5)
  return (
    <>
      <Example title="GlassSurface, GlassDecoratedBox">
        <GlassSurface style={sample}>{pair('普通表面', 'Plain surface')}</GlassSurface>
        <GlassSurface glass cornerRadius={28} style={sample}>
          {pair('可按压的玻璃', 'Glass that gives')}
        </GlassSurface>
        <GlassDecoratedBox
          cornerRadius={20}
          fillColour="var(--base-surface)"
          shadow="var(--medium-shadow)"
          style={sample}
        >
          {pair('带阴影的盒子', 'A box with a shadow')}
        </GlassDecoratedBox>
        <GlassDecoratedBox
          cornerRadius={20}
          gradient="var(--accent-gradient)"
          style={{ ...sample, color: '#09090b' }}
        >
          {pair('渐变', 'Gradient')}
        </GlassDecoratedBox>
        <GlassDecoratedBox cornerRadius={20} fillColour="var(--base-surface)" style={sample}>
          <GlassActionButton onPressed={() => {}} label={pair('玻璃上的玻璃', 'Glass on glass')} />
        </GlassDecoratedBox>
      </Example>
      <Example title="WorkspaceGlowBackdrop, PageGlowBackdrop">
        {[WorkspaceGlowBackdrop, PageGlowBackdrop].map((Backdrop) => (
          <div
            key={Backdrop.name}
            style={{
              position: 'relative',
              isolation: 'isolate',
              width: 300,
              height: 200,
              borderRadius: 16,
              overflow: 'clip',
            }}
          >
            <Backdrop />
          </div>
        ))}
      </Example>
      <Example title="TabClaimRim, DissolveDustEffect">
        {(['working', 'waiting'] as const).map((light) => (
          <div key={light} style={{ position: 'relative', margin: 14 }}>
            <div style={{ width: 130, height: 160, borderRadius: 15, background: 'var(--base-surface)' }} />
            <TabClaimRim light={light} />
          </div>
        ))}
        <Dissolving />
      </Example>
      <Example title="GlassPreview 0 / 0.5 / 1">
        {[0, 0.5, 1].map((shown) => (
          <div key={shown} style={{ width: 300 }}>
            <GlassPreview transparency={shown} />
          </div>
        ))}
      </Example>
      <Example title="GlassTransparencySlider">
        <div style={{ width: 400, maxWidth: '100%' }}>
          <GlassTransparencySlider
            transparency={transparency}
            onChange={async (chosen) => setTransparency(chosen)}
          />
        </div>
        <output data-testid="stored-transparency">{transparency}</output>
      </Example>
    </>
  )
}

function Dissolving() {
  const [progress] = useState(() => new AnimatedValue(0.35))
  const dissolve = async () => {
    progress.set(0)
    await progress.animateTo(1, { durationMs: 1200, curve: linear })
  }
  return (
    <>
      <DissolveDustEffect progress={progress} seed={13}>
        <GlassDecoratedBox
          cornerRadius={20}
          gradient="var(--accent-gradient)"
          style={{ ...sample, color: '#09090b' }}
        >
          {pair('化为尘埃', 'Turning to dust')}
        </GlassDecoratedBox>
      </DissolveDustEffect>
      <GlassActionButton onPressed={dissolve} label={pair('溶解', 'Dissolve')} />
    </>
  )
}

export const surfacesSection: GallerySection = { name: 'surfaces', title: 'Surfaces', Content: Surfaces }

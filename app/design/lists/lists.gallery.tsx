import { BookOpen, ChevronRight, FileText, Globe } from 'lucide-react'
import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { GlassSwitch } from '../controls/GlassSwitch.tsx'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { IconTile } from '../pieces/IconTile.tsx'
import { BorderedPanel } from './BorderedPanel.tsx'
import { CollapsibleSectionHeader } from './CollapsibleSectionHeader.tsx'
import { FrostedBackdrop, FrostedCard } from './FrostedCard.tsx'
import { GroupedSection } from './GroupedSection.tsx'
import { GroupedSectionRow } from './GroupedSectionRow.tsx'
import { SettingsLoadingPlaceholder } from './SettingsLoadingPlaceholder.tsx'
import { SettingsRow } from './SettingsRow.tsx'
import { SettingsSection } from './SettingsSection.tsx'

const act = () => {}
const column = { width: '100%', maxWidth: 520 }
const arrow = <ChevronRight aria-hidden size={16} color="var(--secondary-foreground)" />

function Lists() {
  const [blocks, setBlocks] = useState(true)
  return (
    <>
      <Example title="SettingsSection, SettingsRow" stacked>
        <div style={column}>
          <SettingsSection header={pair('隐私', 'Privacy')}>
            <SettingsRow
              title={pair('拦截跟踪器', 'Block trackers')}
              trailing={<GlassSwitch value={blocks} onChanged={setBlocks} data-testid="block-trackers" />}
            />
            <SettingsRow
              title={pair('阻止弹出窗口', 'Block pop-ups')}
              subtitle={pair(
                '网站自行打开的窗口不会显示，直到你允许。',
                'Windows that a site opens by itself stay hidden until you allow them.',
              )}
              trailing={<GlassSwitch value onChanged={act} />}
            />
            <SettingsRow
              title={pair('网站设置', 'Site settings')}
              leading={<IconTile icon={Globe} size={36} />}
              trailing={arrow}
              onTap={act}
            />
          </SettingsSection>
        </div>
      </Example>
      <Example title="CollapsibleSectionHeader" stacked>
        <div style={column}>
          <CollapsibleSectionHeader
            title={pair('高级', 'Advanced')}
            isExpanded={blocks}
            onToggle={() => setBlocks(!blocks)}
          >
            <SettingsRow title={pair('很少需要的设置', 'What is rarely needed')} />
          </CollapsibleSectionHeader>
        </div>
      </Example>
      <Example title="GroupedSection, GroupedSectionRow" stacked>
        <div style={column}>
          <GroupedSection
            title={pair('参考材料', 'Reference materials')}
            footer={pair('材料只保存在本机。', 'Materials stay on this device.')}
          >
            <GroupedSectionRow
              icon={FileText}
              iconColour="var(--action)"
              title={pair('打开原件对照', 'Compare with the original')}
              subtitle={pair('与译文并排显示', 'Side by side with the translation')}
              onTap={act}
            />
            <GroupedSectionRow icon={BookOpen} title={pair('第三章 力学', 'Chapter 3: Mechanics')} />
          </GroupedSection>
        </div>
      </Example>
      <Example title="BorderedPanel, FrostedCard, FrostedBackdrop">
        <BorderedPanel padding={16}>{pair('带边框的面板', 'Bordered panel')}</BorderedPanel>
        <div style={{ position: 'relative', padding: 24, background: 'var(--accent-gradient)' }}>
          <FrostedCard padding={14} cornerRadius={24}>
            {pair('磨砂卡片', 'Frosted card')}
          </FrostedCard>
        </div>
        <div style={{ position: 'relative', padding: 16 }}>
          {pair('模糊的文字', 'Blurred text')}
          <FrostedBackdrop style={{ position: 'absolute', inset: 0 }} blur={3} />
        </div>
      </Example>
      <Example title="SettingsLoadingPlaceholder" stacked>
        <div style={column}>
          <SettingsLoadingPlaceholder />
        </div>
      </Example>
    </>
  )
}

export const listsSection: GallerySection = { name: 'lists', title: 'Lists', Content: Lists }

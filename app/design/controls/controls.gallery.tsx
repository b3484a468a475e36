import { AArrowDown, AArrowUp, Delete, X } from 'lucide-react'
import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { CheckRow } from './CheckRow.tsx'
import { GlassSearchField } from './GlassSearchField.tsx'
import { GlassSwitch } from './GlassSwitch.tsx'
import { KeypadKey } from './KeypadKey.tsx'
import { usePagePosition } from './page_position.ts'
import { SegmentedPager } from './SegmentedPager.tsx'
import { SegmentedTabStrip } from './SegmentedTabStrip.tsx'
import { SelectionChipGroup } from './SelectionChipGroup.tsx'
import { SteppedValueControl } from './SteppedValueControl.tsx'
import { TagPill } from './TagPill.tsx'

const act = () => {}
const column = { display: 'grid', gap: 12, width: '100%', maxWidth: 460 }

function Search() {
  const [query, setQuery] = useState(pair('海岸', 'coast'))
  const [changes, setChanges] = useState<readonly string[]>([])
  const change = (text: string) => {
    setQuery(text)
    setChanges([...changes, text])
  }
  return (
    <Example title="GlassSearchField" stacked>
      <div style={column}>
        <GlassSearchField
          placeholder={pair('搜索模型', 'Search models')}
          value={query}
          onChanged={change}
          inputKey="search"
          clearKey="search-clear"
        />
        <GlassSearchField placeholder={pair('搜索笔记', 'Search notes')} onCancel={act} height={40} />
        <GlassSearchField placeholder={pair('不可用', 'Disabled')} isEnabled={false} />
      </div>
      <output data-testid="search-changes">{JSON.stringify(changes)}</output>
    </Example>
  )
}

function Segments() {
  const [view, setView] = useState(0)
  const [day, setDay] = useState(2)
  const days = pair('一二三四五六日', 'MTWTFSS')
  return (
    <Example title="SegmentedTabStrip" stacked>
      <div style={column}>
        <SegmentedTabStrip
          label={pair('视图', 'View')}
          segments={[{ label: pair('图示', 'Diagram') }, { label: pair('原文', 'Source') }]}
          selectedIndex={view}
          onChanged={setView}
        />
        <SegmentedTabStrip
          label={pair('星期', 'Weekday')}
          segments={[...days].map((label) => ({ label: pair(`星期${label}`, `${label}-day lesson`) }))}
          selectedIndex={day}
          onChanged={setDay}
          height={36}
          cornerRadius={12}
        />
      </div>
    </Example>
  )
}

function Pager() {
  const [page, setPage] = useState(0)
  const [reports, setReports] = useState<readonly number[]>([])
  const position = usePagePosition()
  const pages = [pair('概览', 'Overview'), pair('安全', 'Security'), pair('设备', 'Devices')]
  return (
    <Example title="SegmentedPager" stacked>
      <div style={column}>
        <SegmentedTabStrip
          segments={pages.map((label, at) => ({ label, key: `segment-${at}` }))}
          selectedIndex={page}
          onChanged={setPage}
          position={position}
        />
        <SegmentedPager
          data-testid="pager"
          selectedIndex={page}
          position={position}
          onChanged={(index) => {
            setPage(index)
            setReports((earlier) => [...earlier, index])
          }}
          pages={pages.map((label, at) => ({
            key: `page-${at}`,
            content: (
              <div style={{ height: '100%', padding: 20, background: 'var(--base-surface)' }}>{label}</div>
            ),
          }))}
          style={{ height: 120, borderRadius: 16 }}
        />
      </div>
      <output data-testid="pages-reported">{reports.join(' ')}</output>
    </Example>
  )
}

function Chips() {
  const [selected, setSelected] = useState('all')
  const chips = [
    { value: 'all', label: pair('全部', 'All') },
    { value: 'documents', label: pair('文档', 'Documents') },
    { value: 'pictures', label: pair('图片', 'Pictures') },
    { value: 'videos', label: pair('视频', 'Videos'), onLongPress: act },
  ].map((chip) => ({ ...chip, key: `chip-${chip.value}` }))
  return (
    <Example title="SelectionChipGroup" stacked>
      <SelectionChipGroup
        chips={chips}
        selected={selected}
        onSelected={setSelected}
        highlightKey="chip-mark"
      />
      <div style={{ width: 260 }}>
        <SelectionChipGroup chips={chips} selected={selected} onSelected={setSelected} wrap />
      </div>
    </Example>
  )
}

function Rest() {
  const [isOn, setIsOn] = useState(true)
  const [checked, setChecked] = useState(1)
  const [size, setSize] = useState(1)
  return (
    <>
      <Example title="GlassSwitch">
        <GlassSwitch label={pair('开关', 'Switch')} value={isOn} onChanged={setIsOn} />
        <GlassSwitch label={pair('开关', 'Switch')} value={!isOn} onChanged={(value) => setIsOn(!value)} />
        <GlassSwitch label={pair('不可用', 'Disabled')} value />
      </Example>
      <Example title="CheckRow, SteppedValueControl" stacked>
        <div style={{ ...column, gap: 0 }}>
          {[pair('宋体', 'Serif'), pair('黑体', 'Sans serif')].map((label, at) => (
            <CheckRow key={label} label={label} selected={checked === at} onTap={() => setChecked(at)} />
          ))}
          <CheckRow label={pair('更多字体', 'More fonts')} selected trailing="12" onTap={act} />
        </div>
        <div style={column}>
          <SteppedValueControl
            name={pair('字号', 'text size')}
            value={size}
            steps={[0.8, 0.9, 1, 1.2, 1.4]}
            decreaseGlyph={<AArrowDown />}
            increaseGlyph={<AArrowUp />}
            onChanged={setSize}
          />
        </div>
      </Example>
      <Example title="KeypadKey, TagPill">
        <KeypadKey label="1" size={72} onTap={act} />
        <KeypadKey label="2" letters="ABC" size={72} onTap={act} />
        <KeypadKey label="3" letters="DEF" size={72} />
        <KeypadKey label={pair('取消', 'Cancel')} icon={X} size={72} onTap={act} />
        <KeypadKey label={pair('删除', 'Delete')} icon={Delete} size={72} />
        <TagPill>{pair('力学', 'Mechanics')}</TagPill>
      </Example>
    </>
  )
}

function Controls() {
  return (
    <>
      <Search />
      <Segments />
      <Pager />
      <Chips />
      <Rest />
    </>
  )
}

export const controlsSection: GallerySection = { name: 'controls', title: 'Controls', Content: Controls }

import {
  Bookmark,
  Copy,
  Ellipsis,
  ExternalLink,
  FolderInput,
  Pencil,
  Pin,
  Plus,
  Share2,
  SquareStack,
  Trash2,
  Wrench,
  ZoomIn,
} from 'lucide-react'
import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { showGlassConfirmDialog } from '../overlays/glass_alert.tsx'
import { GlassToneChip } from '../pieces/GlassToneChip.tsx'
import { PressableBox } from '../press/PressableBox.tsx'
import { GlassContextMenuTrigger } from './GlassContextMenuTrigger.tsx'
import { GlassMenuButton } from './GlassMenuButton.tsx'
import { GlassMenuPanel } from './GlassMenuPanel.tsx'
import type { MenuAction, MenuEntry, MenuSection } from './menu_entry.ts'
import { buildGlassMenuRows } from './menu_rows.ts'

type Note = (event: string) => () => void

function bookmarkEntries(note: Note): readonly MenuEntry[] {
  return [
    {
      id: 'open',
      title: pair('在新标签页中打开', 'Open in New Tab'),
      icon: ExternalLink,
      onSelected: note('open'),
    },
    {
      id: 'copy',
      title: pair('复制链接', 'Copy Link'),
      icon: Copy,
      onSelected: note('copy'),
      onSecondarySelected: note('copy with title'),
    },
    {
      id: 'move',
      title: pair('移动到', 'Move to'),
      icon: FolderInput,
      children: [
        { id: 'reading', title: pair('稍后阅读', 'Read Later'), onSelected: note('reading'), selected: true },
        { id: 'work', title: pair('工作', 'Work'), onSelected: note('work') },
        { id: 'travel', title: pair('旅行', 'Travel'), onSelected: note('travel') },
      ],
    },
    { id: 'pin', title: pair('置顶', 'Pin'), icon: Pin, enabled: false, onSelected: note('pin') },
    { id: 'delete-divider', kind: 'divider' },
    {
      id: 'delete',
      title: pair('删除', 'Delete'),
      icon: Trash2,
      destructive: true,
      onSelected: () =>
        showGlassConfirmDialog(() => ({
          title: pair('删除这个书签？', 'Delete this bookmark?'),
          confirm: { label: pair('删除', 'Delete'), isDestructive: true },
        })),
    },
  ]
}

function pageSections(note: Note, zoom = 100, zoomIn = () => {}): readonly MenuSection[] {
  return [
    {
      id: 'page',
      entries: [
        { id: 'share', title: pair('分享', 'Share'), icon: Share2, onSelected: note('share') },
        {
          id: 'add_bookmark',
          title: pair('添加书签', 'Add Bookmark'),
          subtitle: 'example.org',
          rowHeight: 52,
          icon: Bookmark,
          onSelected: note('add_bookmark'),
        },
      ],
    },
    {
      id: 'tools',
      entries: [
        {
          id: 'zoom',
          title: pair('放大', 'Zoom In'),
          trailing: `${zoom}%`,
          icon: ZoomIn,
          closesMenu: false,
          onSelected: zoomIn,
        },
        {
          id: 'site_tools',
          title: pair('网站工具', 'Site Tools'),
          icon: Wrench,
          children: [
            { id: 'privacy', title: pair('隐私报告', 'Privacy Report'), onSelected: note('privacy') },
          ],
        },
        {
          id: 'new_tab',
          title: pair('新标签页', 'New Tab'),
          icon: Plus,
          pinnedToFooter: true,
          onSelected: note('new_tab'),
        },
      ],
    },
  ]
}

function Menus() {
  const [events, setEvents] = useState<readonly string[]>([])
  const [zoom, setZoom] = useState(100)
  const note: Note = (event) => () => setEvents((earlier) => [...earlier, event])
  const allTabs = {
    id: 'all_tab_list',
    title: pair('所有标签页', 'All Tabs'),
    icon: SquareStack,
    action: note('all tabs'),
  }
  const ignore = (_: MenuAction) => {}
  const panel = { label: 'Panel', takesFocus: false, onChoose: ignore, onChooseSecondary: ignore }
  const page = buildGlassMenuRows({ sections: pageSections(note) })
  return (
    <>
      <Example title="GlassContextMenuTrigger" stacked>
        {['top', 'second'].map((name) => (
          <GlassContextMenuTrigger key={name} entries={bookmarkEntries(note)} style={{ width: '100%' }}>
            <PressableBox
              data-testid={`bookmark-${name}`}
              borderRadius={14}
              style={{ padding: 16, background: 'var(--base-surface)' }}
              onTap={note('tap')}
            >
              {pair('长按或右键点按此书签', 'Hold or right-click this bookmark')}
            </PressableBox>
          </GlassContextMenuTrigger>
        ))}
      </Example>
      <Example title="GlassMenuButton">
        <GlassMenuButton
          dragSelect
          buttonAnchor="bottomLeft"
          menuOffset={{ y: 8 }}
          sections={pageSections(note, zoom, () => setZoom(zoom + 10))}
          footerActions={[allTabs]}
          icon={Ellipsis}
          label={pair('更多', 'More')}
          data-testid="page-menu"
        />
        <GlassMenuButton
          entries={[{ id: 'rename', title: pair('重命名', 'Rename'), onSelected: note('rename') }]}
          triggerBuilder={(open) => <GlassToneChip icon={Pencil} label={pair('编辑', 'Edit')} onTap={open} />}
        />
      </Example>
      <output data-testid="events">{events.join(', ')}</output>
      <Example title="GlassMenuPanel">
        <GlassMenuPanel {...panel} rows={bookmarkEntries(note)} width={240} />
        <GlassMenuPanel {...panel} {...page} footerActions={[allTabs]} />
        <GlassMenuPanel {...panel} rows={bookmarkEntries(note)} width={240} expandedId="move" />
      </Example>
    </>
  )
}

export const menusSection: GallerySection = {
  name: 'menus',
  title: 'Menus',
  Content: Menus,
  openers: ['page-menu'],
}

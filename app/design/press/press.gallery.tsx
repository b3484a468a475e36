import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { PressableBox, type PressableBoxProps } from './PressableBox.tsx'

const tile = { padding: '18px 22px', background: 'var(--base-surface)' }

function Press() {
  const [events, setEvents] = useState<readonly string[]>([])
  const add = (event: string) => () => setEvents((earlier) => [...earlier, event])
  const boxes: readonly [name: string, label: string, props: PressableBoxProps][] = [
    ['tap', pair('点按', 'Tap'), { onTap: add('tap') }],
    ['forgiving', pair('宽容点按', 'Forgiving tap'), { onTap: add('forgiving'), touchSlop: 32 }],
    ['link', pair('点按或中键', 'Tap or middle click'), { onTap: add('here'), onTapAside: add('aside') }],
    ['both', pair('点按或长按', 'Tap or long press'), { onTap: add('both'), onLongPress: add('both held') }],
    ['held', pair('仅长按', 'Long press only'), { onLongPress: add('held') }],
    ['disabled', pair('不可用', 'Disabled'), {}],
  ]
  return (
    <>
      <Example title="PressableBox">
        {boxes.map(([name, label, props]) => (
          <PressableBox key={name} data-testid={name} borderRadius={14} style={tile} {...props}>
            {label}
          </PressableBox>
        ))}
        <PressableBox data-testid="row" borderRadius={14} style={tile} onTap={add('row')}>
          {pair('带输入框的行', 'A row with a field')}{' '}
          <input data-testid="field" aria-label={pair('名称', 'Name')} style={{ width: 120 }} />
        </PressableBox>
      </Example>
      <output data-testid="events">{events.join(', ')}</output>
    </>
  )
}

export const pressSection: GallerySection = { name: 'press', title: 'Press', Content: Press }

import { ArrowLeft, Bookmark, Ellipsis, Pause, Play, Search, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { CircleIconButton } from './CircleIconButton.tsx'
import { GlassActionButton } from './GlassActionButton.tsx'

const act = () => {}

function Buttons() {
  const [playing, setPlaying] = useState(false)
  return (
    <>
      <Example title="GlassActionButton">
        <GlassActionButton onPressed={act} label={pair('取消', 'Cancel')} />
        <GlassActionButton onPressed={act} icon={Bookmark} label={pair('加入书签', 'Add bookmark')} />
        <GlassActionButton onPressed={act} icon={Search} aria-label={pair('搜索', 'Search')} />
        <GlassActionButton onPressed={act} background="var(--action)" label={pair('继续', 'Continue')} />
        <GlassActionButton
          onPressed={act}
          background="var(--danger)"
          icon={Trash2}
          label={pair('删除', 'Delete')}
        />
        <GlassActionButton
          onPressed={act}
          gradient="var(--accent-gradient)"
          label={pair('开始学习', 'Start learning')}
        />
        <GlassActionButton onPressed={act} background="transparent" label={pair('稍后', 'Later')} />
        <GlassActionButton icon={Bookmark} label={pair('不可用', 'Disabled')} />
      </Example>
      <Example title="GlassActionButton, 32 / 44 / 56" stacked>
        <GlassActionButton
          onPressed={act}
          height={32}
          cornerRadius={16}
          iconSize={16}
          icon={Search}
          label={pair('小', 'Small')}
        />
        <GlassActionButton onPressed={act} width="100%" label={pair('整行宽', 'As wide as the row')} />
        <GlassActionButton
          onPressed={act}
          width="100%"
          height={56}
          cornerRadius={18}
          background="var(--foreground)"
          label={pair('登录', 'Sign in')}
        />
      </Example>
      <Example title="CircleIconButton">
        <CircleIconButton icon={X} onPressed={act} tooltip={pair('关闭', 'Close')} />
        <CircleIconButton icon={ArrowLeft} onPressed={act} tooltip={pair('返回', 'Back')} glassStyle />
        <CircleIconButton
          icon={Ellipsis}
          onPressed={act}
          tooltip={pair('更多', 'More')}
          background="transparent"
        />
        <CircleIconButton
          icon={playing ? Pause : Play}
          onPressed={() => setPlaying(!playing)}
          tooltip={playing ? pair('暂停', 'Pause') : pair('播放', 'Play')}
          iconSwitchDurationMs={180}
        />
        <CircleIconButton
          icon={Search}
          onPressed={act}
          tooltip={pair('搜索', 'Search')}
          size={32}
          cornerRadius={10}
        />
        <CircleIconButton icon={Trash2} tooltip={pair('删除', 'Delete')} />
      </Example>
    </>
  )
}

export const buttonsSection: GallerySection = { name: 'buttons', title: 'Buttons', Content: Buttons }

import { ListFilter } from 'lucide-react'
import { pair } from '../../l10n/l10n.ts'
import { GlassSearchField } from '../controls/GlassSearchField.tsx'
import { GlassDecoratedBox } from './GlassDecoratedBox.tsx'
import styles from './GlassPreview.module.css'
import { GlassScope } from './GlassScope.tsx'

/** A glass bar over sample content, as all glass will look at this transparency. */
export function GlassPreview({ transparency }: { readonly transparency: number }) {
  return (
    <div role="img" aria-label={pair('液态玻璃预览', 'Liquid Glass preview')} className={styles.frame}>
      <div className={styles.picture} />
      <div className={styles.article}>
        <h3>{pair('沿海岸漫步', 'A walk along the coast')}</h3>
        <h4>{pair('海岸步道指南', 'A guide to the shoreline')}</h4>
        <p>
          {pair(
            '沿着水边的小径走到海湾上方的观景台。步道穿过静谧的海湾，远处是伸入海中的岬角。',
            'Follow the path along the water to a lookout above the bay. The trail winds past quiet coves and opens onto views of the headland.',
          )}
        </p>
      </div>
      <GlassScope transparency={transparency}>
        <div inert className={styles.bar}>
          <GlassDecoratedBox className={styles.menu} cornerRadius={22} fillColour="var(--base-surface)">
            <ListFilter size={22} />
          </GlassDecoratedBox>
          <GlassSearchField placeholder={pair('搜索', 'Search')} shadow="none" />
        </div>
      </GlassScope>
    </div>
  )
}

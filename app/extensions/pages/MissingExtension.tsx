import { Puzzle } from 'lucide-react'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { pair } from '../../l10n/l10n.ts'
import styles from './MissingExtension.module.css'

/** In place of a page whose extension doesn't run. It is there again as soon as that does. */
export function MissingExtension({ extension }: { readonly extension: InstalledWebExtension | undefined }) {
  const { id, name } = extension ?? {}
  const switchOn = async (id: string) => {
    const { switchExtension } = await import('../manager/management_actions.ts')
    await switchExtension(id, true)
  }
  return (
    <div className={styles.missing} role="status" data-testid="browser-extension-page-missing">
      <Puzzle aria-hidden size={28} />
      <p>
        {name === undefined
          ? pair('此页面所属的扩展已被移除。', 'The extension that this page belongs to has been removed.')
          : pair(
              `此页面属于“${name}”，该扩展已停用。`,
              `This page belongs to “${name}”, which is switched off.`,
            )}
      </p>
      {id !== undefined && (
        <GlassActionButton
          label={pair('启用', 'Switch On')}
          data-testid="browser-extension-page-enable"
          onPressed={() => void switchOn(id)}
        />
      )}
    </div>
  )
}

import { ArrowUpRight } from 'lucide-react'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { type ExtensionStoreName, extensionStores, storeHomeUrl } from '../stores/extension_stores.ts'
import { openStoreAddress } from './open_store.ts'
import styles from './StoreTile.module.css'

interface StoreTileProps {
  readonly store: ExtensionStoreName
  readonly subtitle: string
}

/** Leads to the store. */
export function StoreTile({ store, subtitle }: StoreTileProps) {
  return (
    <PressableBox
      borderRadius={20}
      className={styles.tile}
      data-store={store}
      data-testid={`browser-extension-tile-${store}`}
      onTap={() => void openStoreAddress(storeHomeUrl(store))}
    >
      <ArrowUpRight aria-hidden size={18} className={styles.arrow} />
      <strong>{store === 'edge' ? 'Edge Add-ons' : extensionStores[store].displayName}</strong>
      <span>{subtitle}</span>
    </PressableBox>
  )
}

import { ArrowUpRight } from 'lucide-react'
import { WaveBanner } from '../../design/pieces/WaveBanner.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { type ExtensionStoreName, extensionStores, storeHomeUrl } from '../stores/extension_stores.ts'
import { openStoreAddress } from './open_store.ts'
import styles from './StoreTile.module.css'

interface StoreTileProps {
  readonly store: ExtensionStoreName
  readonly subtitle: string
}

const colours = {
  chrome: ['#3b72d9', '#2b55ad'],
  edge: ['#1c8a83', '#17607f'],
  firefox: ['#c2551b', '#93316b'],
} as const

/** Leads to the store. */
export function StoreTile({ store, subtitle }: StoreTileProps) {
  return (
    <PressableBox
      borderRadius={20}
      className={styles.tile}
      data-testid={`browser-extension-tile-${store}`}
      onTap={() => void openStoreAddress(storeHomeUrl(store))}
    >
      <WaveBanner colours={colours[store]} className={styles.ground} />
      <ArrowUpRight aria-hidden size={18} className={styles.arrow} />
      <strong>{store === 'edge' ? 'Edge Add-ons' : extensionStores[store].displayName}</strong>
      <span>{subtitle}</span>
    </PressableBox>
  )
}

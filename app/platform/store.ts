import { getDefaultStore } from 'jotai'

/**
 * The one store of named providers. Screens read with `useAtomValue`; services read and change the same atoms
 * through this.
 */
export const store = getDefaultStore()

import { atom, type Getter } from 'jotai'
import { atomWithRefresh, unwrap } from 'jotai/utils'

export interface Loaded<T> {
  readonly phase: 'loading' | 'loaded' | 'failed'
  readonly value?: T
  readonly error?: unknown
  /** Being read again; until then the last answer stands. */
  readonly isReloading?: boolean
}

/** Something that the core is asked for again whenever what it depends on has changed. Writing to it asks again too. */
export function loadedSource<T>(load: (get: Getter) => Promise<T>) {
  const answer = atomWithRefresh(load)
  const settled = atom(async (get): Promise<Loaded<T>> => {
    try {
      return { phase: 'loaded', value: await get(answer) }
    } catch (error) {
      return { phase: 'failed', error }
    }
  })
  const shown = unwrap(
    settled,
    (last): Loaded<T> => (last ? { ...last, isReloading: true } : { phase: 'loading' }),
  )
  return atom(
    (get) => get(shown),
    (_, set) => set(answer),
  )
}

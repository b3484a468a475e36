import { atom } from 'jotai'
import { store } from '../../../platform/store.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

const newsTimes = atom<ReadonlyMap<string, number>>(new Map())

/** When there was something new for the page in front. */
export const pageMenuNewsProvider = atom((get) => get(newsTimes).get(get(activeTabIdProvider) ?? ''))

/** The menu's button lights up for a moment: the page that has just come can be more than it seems. */
export function announceInPageMenu(tabId: string): void {
  store.set(newsTimes, (times) => new Map(times).set(tabId, Date.now()))
}

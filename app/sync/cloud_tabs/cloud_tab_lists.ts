import { haveWords } from '../../../protocol/find_by_words.ts'
import type { CloudDevice } from './cloud_tabs.ts'

export const previewLength = 3

/** The first tab of each device, then the second of each. */
export function previewOf(devices: readonly CloudDevice[]) {
  const places = Array.from({ length: previewLength }, (_, at) => at)
  return places
    .flatMap((at) => devices.flatMap((device) => (device.tabs[at] ? [{ device, tab: device.tabs[at] }] : [])))
    .slice(0, previewLength)
}

/** Every word has to occur, in the device's name, the title or the address. */
export function findTabs(devices: readonly CloudDevice[], query: string): readonly CloudDevice[] {
  return devices
    .map((device) => ({
      ...device,
      tabs: device.tabs.filter(({ title = '', url }) => haveWords([device.name, title, url], query)),
    }))
    .filter(({ tabs }) => tabs.length > 0)
}

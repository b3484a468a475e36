import type { HostFamily } from '../family.ts'

export const uninstallPageKept = 'uninstallPage'
const longest = 1023

export const runtimeFamily: HostFamily = (runtime) => ({
  /** The page that its maker shows to somebody who has removed the extension. */
  async setUninstallURL({ extension }, address: string | null) {
    const url = address ? URL.parse(address) : undefined
    if (url === null || (url && !/^https?:$/.test(url.protocol)) || (url?.href.length ?? 0) > longest)
      throw new Error(`Invalid URL: "${address}".`)
    await runtime.keep(extension, uninstallPageKept, url?.href)
  },
  reload: (caller) => runtime.reload(caller),
})

import type { PluginHost } from './plugin_host.ts'

export const hostName = '__vexlanWebViewPluginHost'
export const probeResultName = '__vexlanWebViewPluginHostProbeResult'

/**
 * The host of this document. Only an own property counts: under any other name of the global scope a page can put an
 * element, also here.
 */
export function installedHost(): PluginHost | undefined {
  return Object.hasOwn(globalThis, hostName)
    ? (globalThis as unknown as Record<string, PluginHost>)[hostName]
    : undefined
}

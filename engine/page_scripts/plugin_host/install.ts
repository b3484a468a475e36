import { hostName, installedHost } from './installed_host.ts'
import { PluginHost } from './plugin_host.ts'

if (!installedHost()) Object.defineProperty(globalThis, hostName, { value: new PluginHost() })

import { installedHost, probeResultName } from './installed_host.ts'

const value = installedHost()?.probe() ?? { installed: false }
Object.defineProperty(globalThis, probeResultName, { value, configurable: true })

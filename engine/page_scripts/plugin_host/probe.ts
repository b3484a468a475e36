import { installedHost, probeResultName } from './installed_host.ts'

const value = JSON.stringify(installedHost()?.probe() ?? { installed: false })
Object.defineProperty(globalThis, probeResultName, { value, configurable: true })

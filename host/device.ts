import { readFile } from 'node:fs/promises'
import { arch, release, type } from 'node:os'
import type { Browser as Chromium } from 'puppeteer-core'
import { type DeviceDescription, device } from '../protocol/device.ts'
import type { Channels } from './channels.ts'

export function serveDevice(channels: Channels, chromium: Chromium): void {
  channels.serve(device.describe, async () => {
    const session = await chromium.target().createCDPSession()
    const [engine, system] = await Promise.all([session.send('Browser.getVersion'), describeSystem()])
    await session.detach()
    return {
      ...system,
      chromiumVersion: engine.product.split('/')[1] ?? engine.product,
      revision: engine.revision,
      javaScriptVersion: engine.jsVersion,
      runtimeVersion: process.version,
    }
  })
}

export async function describeSystem(): Promise<Pick<DeviceDescription, 'os' | 'device'>> {
  const [name, manufacturer, model] = await Promise.all([
    systemName(),
    firmwareText('sys_vendor'),
    firmwareText('product_name'),
  ])
  return {
    os: { name, version: release() },
    device: { ...(manufacturer && { manufacturer }), ...(model && { model }), arch: arch() },
  }
}

async function systemName(): Promise<string> {
  if (process.platform === 'darwin') return 'macOS'
  if (process.platform === 'win32') return 'Windows'
  const description = await readFile('/etc/os-release', 'utf8').catch(() => '')
  return /^PRETTY_NAME="?([^"\n]+)/m.exec(description)?.[1] ?? type()
}

/** What Linux knows of the computer's make; nothing elsewhere, and nothing in most virtual machines. */
async function firmwareText(name: string): Promise<string> {
  return (await readFile(`/sys/class/dmi/id/${name}`, 'utf8').catch(() => '')).trim()
}

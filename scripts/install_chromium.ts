import { spawnSync } from 'node:child_process'
import { findChromium } from '../host/chromium.ts'

const installers = [
  {
    tool: 'apt-get',
    // The texts of its menus in other languages, which Debian alone keeps apart.
    command:
      'apt-get update && apt-get install -y chromium fonts-noto-cjk fonts-noto-color-emoji && (apt-get install -y chromium-l10n || true)',
  },
  { tool: 'dnf', command: 'dnf install -y chromium google-noto-sans-cjk-fonts' },
  { tool: 'pacman', command: 'pacman -S --noconfirm chromium noto-fonts-cjk' },
  { tool: 'zypper', command: 'zypper install -y chromium noto-sans-sc-fonts' },
  { tool: 'brew', command: 'brew install --cask chromium' },
]

/** Installs Chromium where the system's package manager may be used without asking, else names the command. */
export function installChromium(): void {
  if (findChromium()) return
  const installer = installers.find(({ tool }) => spawnSync('which', [tool]).status === 0)
  if (!installer) {
    throw new Error('Chromium was not found. Install it, or name its program in CHROMIUM_PATH.')
  }
  const mayInstall = installer.tool === 'brew' || process.getuid?.() === 0
  if (!mayInstall) {
    throw new Error(`Chromium was not found. Install it with:\n\n  sudo sh -c '${installer.command}'`)
  }
  console.log('Installing Chromium …')
  const { status } = spawnSync('sh', ['-c', installer.command], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  if (status !== 0 || !findChromium())
    throw new Error(`Chromium could not be installed with: ${installer.command}`)
}

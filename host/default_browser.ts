import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { intent } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import { startProgram } from './start_program.ts'

/** Opens the system's page on which a person chooses the browser for links. */
export function serveDefaultBrowser(channels: Channels, profileFolder: string): void {
  channels.serve(intent.openDefaultBrowserSettings, async () => {
    if (process.platform === 'linux') await writeDesktopEntry(profileFolder)
    for (const [command, ...details] of settingsPages(process.env.XDG_CURRENT_DESKTOP)) {
      if (await startProgram(command, details)) return
    }
    throw new Error('this system has no page for it')
  })
}

type Command = readonly [command: string, ...details: string[]]

function settingsPages(desktop = ''): readonly Command[] {
  if (process.platform === 'darwin') {
    return [['/usr/bin/open', 'x-apple.systempreferences:com.apple.Desktop-Settings.extension']]
  }
  if (process.platform === 'win32') {
    return [['rundll32.exe', 'url.dll,FileProtocolHandler', 'ms-settings:defaultapps']]
  }
  const desktops: readonly [name: RegExp, ...pages: Command[]][] = [
    [/gnome|unity/i, ['gnome-control-center', 'default-apps'], ['gnome-control-center', 'apps']],
    [/kde/i, ['kcmshell6', 'kcm_componentchooser'], ['kcmshell5', 'componentchooser']],
    [/xfce/i, ['xfce4-mime-settings'], ['exo-preferred-applications']],
    [/cinnamon/i, ['cinnamon-settings', 'default']],
    [/mate/i, ['mate-default-applications-properties']],
    [/lxqt/i, ['lxqt-config-file-associations']],
  ]
  const [, ...pages] = desktops.find(([name]) => name.test(desktop)) ?? []
  return pages
}

/** Linux offers only programs with an entry. It is written when a person asks for it, not before. */
async function writeDesktopEntry(profileFolder: string): Promise<void> {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'vexlan.desktop'), desktopEntry(profileFolder))
  await startProgram('update-desktop-database', [folder])
}

/** Of the files on the computer, it shows documents. Pages stay with whoever can show them. */
function desktopEntry(profileFolder: string): string {
  const file = (name: string) => fileURLToPath(new URL(`../${name}`, import.meta.url))
  const program = [
    process.execPath,
    file('scripts/start.mjs'),
    'scripts/start.ts',
    '--profile',
    profileFolder,
  ]
  return `[Desktop Entry]
Type=Application
Name=Vexlan
Exec=${program.map(quote).join(' ')} %U
Icon=${file('app/assets/icon.png')}
Categories=Network;WebBrowser;
MimeType=x-scheme-handler/http;x-scheme-handler/https;application/pdf;
`
}

/** For the entry's own rules, in which a backslash counts twice and a percent sign begins a code. */
function quote(text: string): string {
  const quoted = text.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')
  return `"${quoted.replaceAll('\\', '\\\\')}"`
}

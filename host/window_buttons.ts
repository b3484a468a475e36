import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'

/**
 * Whether the desktop may put the buttons of windows on the left. The engine follows one of these settings, and the
 * desktop decides which.
 */
export async function mayHaveButtonsOnLeft(env: NodeJS.ProcessEnv): Promise<boolean> {
  if (process.platform !== 'linux') return false
  const folder = env.XDG_CONFIG_HOME || join(homedir(), '.config')
  const files = ['gtk-3.0', 'gtk-4.0'].map((toolkit) =>
    readFile(join(folder, toolkit, 'settings.ini'), 'utf8').catch(() => ''),
  )
  const setting = new Promise<string>((resolve) => {
    const key = ['get', 'org.gnome.desktop.wm.preferences', 'button-layout']
    execFile('gsettings', key, { env, timeout: 2000 }, (error, text) =>
      resolve(error ? '' : `gtk-decoration-layout=${text.replaceAll("'", '')}`),
    )
  })
  const layouts = await Promise.all([...files, setting])
  return layouts.some((text) => /^gtk-decoration-layout\s*=[^:\n]*close/m.test(text))
}

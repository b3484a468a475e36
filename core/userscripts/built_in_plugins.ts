import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** Made by the build: a folder for each plugin, with a file for each time at which it runs. */
const folder = fileURLToPath(new URL('../../.build/page_scripts/', import.meta.url))

export function readHostScripts() {
  return {
    install_script: read('plugin_host/install'),
    probe_script: read('plugin_host/probe'),
    debug_overlay_script: '',
  }
}

export function readBuiltInPlugins(version: string) {
  const ids = readdirSync(`${folder}plugins`).sort()
  return ids.map((id) => ({
    id,
    version,
    enabled: true,
    scripts: ['document_start', 'document_end']
      .filter((runAt) => existsSync(`${folder}plugins/${id}/${runAt}.js`))
      .map((runAt) => ({ key: 'main', run_at: runAt, source: read(`plugins/${id}/${runAt}`) })),
    ...(existsSync(`${folder}plugins/${id}/commands.js`) && { commands: read(`plugins/${id}/commands`) }),
  }))
}

function read(name: string): string {
  return readFileSync(`${folder}${name}.js`, 'utf8')
}

import { existsSync, globSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BuildOptions } from 'esbuild'
import { plainLetters } from './plain_letters.ts'

const sources = fileURLToPath(new URL('../engine/page_scripts', import.meta.url))
const outdir = fileURLToPath(new URL('../.build/page_scripts', import.meta.url))

/** What runs inside pages: each script is one text that stands by itself. */
export const pageScripts: BuildOptions = {
  absWorkingDir: sources,
  entryPoints: [
    'reporter.ts',
    'edge_colors.ts',
    'window_port.ts',
    'last_words.ts',
    'find_in_page.ts',
    'frames_on_paper.ts',
    'framed_text.ts',
    'translation.ts',
    'agent.ts',
    'page_readers.ts',
    'document_viewer.ts',
    'plugin_host/install.ts',
    'plugin_host/probe.ts',
    'extensions/first_script.ts',
    'extensions/frame_guard.ts',
    'extensions/link_worker.ts',
    'extensions/page_world.ts',
    'extensions/panel.ts',
    'userscripts/own_world.ts',
    'userscripts/hidden_half.ts',
    'userscripts/page_world.ts',
    ...globSync('plugins/*/{document_start,document_end,commands}.ts', { cwd: sources }),
  ],
  outdir,
  outbase: '.',
  bundle: true,
  // The browser is built where it runs.
  define: { isMac: String(process.platform === 'darwin') },
  format: 'iife',
  target: 'chrome140',
  minify: true,
  plugins: [plainLetters],
  legalComments: 'none',
  logLevel: 'warning',
}

/** Plugins run whatever lies in their folder, also what an earlier version has left there. */
export function removeLeftPageScripts(): void {
  for (const script of globSync('**/*.js', { cwd: outdir }))
    if (!existsSync(join(sources, script.replace(/js$/, 'ts')))) rmSync(join(outdir, script))
}

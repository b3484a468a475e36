import { cpSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { assetLoaders, formulaSheet } from '../scripts/build.ts'

const project = fileURLToPath(new URL('..', import.meta.url))

/** A window with another program in the place of the browser's own. Answers its folder, which the caller removes. */
export async function buildTestWindow(program: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-window-'))
  cpSync(join(project, 'app/assets'), folder, { recursive: true })
  await build({
    entryPoints: { main: join(project, program), formulas: join(project, formulaSheet) },
    outdir: folder,
    bundle: true,
    format: 'esm',
    jsx: 'automatic',
    loader: assetLoaders,
    define: { 'process.env.NODE_ENV': '"production"' },
    logLevel: 'warning',
  })
  writeFileSync(join(folder, 'first_parts.json'), '["main.js"]')
  return folder
}

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { context } from 'esbuild'
import { formulaSheet } from './build.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const html = `<!doctype html>
<html>
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <title>Gallery</title>
  <link rel="stylesheet" href="main.css">
  <body><div id="root"></div><script type="module" src="main.js"></script></body>
</html>`

export interface GalleryServer {
  readonly address: string
  close(): Promise<void>
}

/** Each load of the page builds anew, so a reload shows the latest sources. */
export async function serveGallery(port = 0): Promise<GalleryServer> {
  const folder = join(project, '.build', 'gallery')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'index.html'), html)
  const building = await context({
    absWorkingDir: project,
    entryPoints: { main: 'app/design/gallery/main.tsx', formulas: formulaSheet },
    outdir: folder,
    bundle: true,
    format: 'esm',
    target: 'chrome140',
    jsx: 'automatic',
    sourcemap: true,
    define: { 'process.env.NODE_ENV': '"development"' },
    loader: { '.svg': 'file', '.png': 'file', '.woff2': 'file', '.woff': 'empty', '.ttf': 'empty' },
    logLevel: 'warning',
  })
  const server = await building.serve({ servedir: folder, host: '127.0.0.1', port })
  return { address: `http://127.0.0.1:${server.port}/`, close: () => building.dispose() }
}

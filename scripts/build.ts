import { cpSync, mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { type BuildOptions, build, context } from 'esbuild'

const project = fileURLToPath(new URL('..', import.meta.url))
const folder = `${project}/.build/window`

/** Only the window is bundled; host and core run from their sources. */
const options: BuildOptions = {
  absWorkingDir: project,
  entryPoints: { main: 'app/main.tsx' },
  outdir: folder,
  bundle: true,
  splitting: true,
  format: 'esm',
  target: 'chrome140',
  jsx: 'automatic',
  sourcemap: true,
  minify: true,
  chunkNames: 'parts/[name]-[hash]',
  assetNames: 'assets/[name]-[hash]',
  loader: { '.svg': 'file', '.png': 'file', '.woff2': 'file' },
  logLevel: 'warning',
}

function copyAssets(): void {
  mkdirSync(folder, { recursive: true })
  cpSync(`${project}/app/assets`, folder, { recursive: true })
}

export async function buildWindow(): Promise<void> {
  copyAssets()
  await build(options)
}

/** Builds again on every change and reports each finished build. */
export async function watchWindow(onBuilt: () => void): Promise<void> {
  copyAssets()
  const watching = await context({
    ...options,
    minify: false,
    define: { 'process.env.NODE_ENV': '"development"' },
    plugins: [
      {
        name: 'report',
        setup: ({ onEnd }) =>
          void onEnd(({ errors }) => {
            if (errors.length === 0) onBuilt()
          }),
      },
    ],
  })
  await watching.watch()
}

if (import.meta.main) await buildWindow()

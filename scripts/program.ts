import { globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'esbuild'
// @ts-expect-error Every Node.js runs it, also one that knows no types.
import { takeTurn } from './install_packages.mjs'

/**
 * Host and core in a few files. They run from their sources as well, but then keep eleven megabytes more: 770 modules,
 * and the comments in them.
 */
const project = fileURLToPath(new URL('..', import.meta.url))
const folder = join(project, '.build', 'program')
/** What the files were built from; missing while they are not whole. */
const stamp = join(folder, 'sources.json')
const entries = { main: 'host/main.ts', core: 'core/main.ts' }

/** The host's file, unless one of its sources has changed since. */
export function builtProgram(): string | undefined {
  try {
    const states: Record<string, string> = JSON.parse(readFileSync(stamp, 'utf8'))
    const isNew = Object.entries(states).every(([source, state]) => stateOf(source) === state)
    return isNew ? join(folder, 'main.js') : undefined
  } catch {
    return undefined
  }
}

export async function buildProgramIfChanged(): Promise<void> {
  if (builtProgram()) return
  const release = takeTurn(join(project, '.build', 'building'))
  try {
    if (!builtProgram()) await buildProgram()
  } finally {
    release()
  }
}

function stateOf(source: string): string {
  const { mtimeMs, size } = statSync(join(project, source))
  return `${mtimeMs} ${size}`
}

async function buildProgram(): Promise<void> {
  const beganAtMs = Date.now()
  rmSync(stamp, { force: true })
  const { build, stop } = await import('esbuild')
  const { metafile } = await build({
    absWorkingDir: project,
    entryPoints: entries,
    outdir: folder,
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    // Of a package in the older form, what is loaded later would have no names.
    mainFields: ['module', 'main'],
    target: 'node26',
    // Names stay: some say what has failed.
    minifySyntax: true,
    minifyWhitespace: true,
    legalComments: 'none',
    sourcemap: true,
    sourcesContent: false,
    metafile: true,
    logLevel: 'warning',
    plugins: [placesOfSources, packagesOfEveryStart],
  })
  await stop()
  // A browser that still runs may yet ask for its own ones.
  const old = beganAtMs - 24 * 3600_000
  for (const path of globSync('.build/program/*.js*', { cwd: project }))
    if (!(path.replaceAll('\\', '/') in metafile.outputs) && statSync(join(project, path)).mtimeMs < old)
      rmSync(join(project, path))
  const sources = Object.keys(metafile.inputs).filter((path) => !path.startsWith('node_modules/'))
  const states = [...sources, 'package-lock.json', 'scripts/plain_letters.ts', 'scripts/program.ts'].map(
    (path) => [path, stateOf(path)],
  )
  // What has changed meanwhile is built the next time.
  if (sources.every((path) => statSync(join(project, path)).mtimeMs < beganAtMs))
    writeFileSync(stamp, JSON.stringify(Object.fromEntries(states)))
}

/** What lies beside a source is still found there; only the core itself lies beside the host now. */
const placesOfSources: Plugin = {
  name: 'places of sources',
  async setup({ onLoad }) {
    const { inPlainLetters } = await import('./plain_letters.ts')
    onLoad({ filter: /\.ts$/ }, async ({ path }) => {
      const place = relative(folder, path).replaceAll('\\', '/')
      const contents = (await readFile(path, 'utf8')).replace(
        /(new URL\('([^']+)', )?import\.meta\.url/g,
        (_, start = '', wanted = '') =>
          resolve(dirname(path), wanted) === join(project, entries.core)
            ? "new URL('core.js', import.meta.url"
            : `${start}new URL('${place}', import.meta.url)`,
      )
      return { contents: inPlainLetters(contents), loader: 'ts' }
    })
  },
}

/** All others are loaded when they are needed, from where they are. */
const packagesOfEveryStart: Plugin = {
  name: 'packages of every start',
  setup({ onResolve }) {
    const names = /^(puppeteer-core|tldts|marked|fractional-indexing)(\/|$)/
    onResolve({ filter: /^[^./]/ }, ({ path, importer, kind }) =>
      kind === 'entry-point' || importer.includes('node_modules') || names.test(path)
        ? undefined
        : { path, external: true },
    )
  },
}

import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join, posix } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BuildOptions, Loader, Metafile, Plugin } from 'esbuild'
// @ts-expect-error Every Node.js runs it, also one that knows no types.
import { takeTurn } from './install_packages.mjs'
import { inPlainLetters, plainLetters } from './plain_letters.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const folder = `${project}/.build/window`
/** Tells what the files were built from; missing while they are not whole, or made for development. */
const stamp = join(folder, '.built')

/** Names the parts that every start needs, so that the first document can ask for them at once. */
function listFirstParts(parts: readonly string[]): void {
  writeFileSync(join(folder, 'first_parts.json'), JSON.stringify(parts))
}

/** By the paths in the window's folder. */
function outputsOf({ outputs }: Metafile): Metafile['outputs'] {
  const inWindow = (path: string) => posix.relative('.build/window', path)
  return Object.fromEntries(
    Object.entries(outputs).map(([path, output]) => [
      inWindow(path),
      { ...output, imports: output.imports.map((each) => ({ ...each, path: inWindow(each.path) })) },
    ]),
  )
}

// Fonts come in older formats too, which this engine never asks for.
export const assetLoaders: Record<string, Loader> = {
  '.svg': 'file',
  '.png': 'file',
  '.bin': 'file',
  '.woff2': 'file',
  '.woff': 'empty',
  '.ttf': 'empty',
}
/** Not one of the sheets that every start needs. */
export const formulaSheet = 'app/design/formulas/formulas.css'

/**
 * React comes in an older form of module. Each of the hundreds of files that use it would make a copy of all its names at
 * every start: so one file does it for all of them.
 */
const reactOnce: Plugin = {
  name: 'react once',
  setup({ onResolve, onLoad }) {
    const names = /^react(-dom)?(\/jsx-runtime)?$/
    const namespace = 'react-once'
    onResolve({ filter: names }, ({ path, kind, namespace: from }) =>
      kind === 'require-call' || from === namespace ? undefined : { path, namespace },
    )
    onLoad({ filter: names, namespace }, async ({ path }) => {
      const exported = Object.keys(await import(path)).filter(
        (name) => !/^(default|module\.exports)$/.test(name),
      )
      const contents = `import all from '${path}'\nexport default all\nexport const { ${exported} } = all`
      return { contents, resolveDir: project }
    })
  },
}

/** Of the window. */
const options = {
  absWorkingDir: project,
  entryPoints: {
    main: 'app/main.tsx',
    formulas: formulaSheet,
  },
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
  loader: assetLoaders,
  logLevel: 'warning',
  metafile: true,
  plugins: [reactOnce, plainLetters],
} satisfies BuildOptions

/** It shares no file with the window: such a file may need a document, and a worker has none. */
const pictureWorker: BuildOptions = {
  ...options,
  entryPoints: { picture_worker: 'app/browser/overview/pictures/picture_worker.ts' },
  splitting: false,
}

/** Only when there is something to build: most starts find everything built. */
async function loadBuilder() {
  const [{ build, context }, scripts, joining] = await Promise.all([
    import('esbuild'),
    import('./page_scripts.ts'),
    import('./join_first_parts.ts'),
  ])
  return { build, context, ...scripts, ...joining }
}

async function copyAssets(): Promise<void> {
  mkdirSync(folder, { recursive: true })
  cpSync(`${project}/app/assets`, folder, { recursive: true })
  copyPdfLibrary()
  const { writeLicences } = await import('./licences.ts')
  writeLicences(project, join(folder, 'licences.json'))
}

/** Its worker, and what documents refer to without having it: letters, colours, decoders of pictures. */
function copyPdfLibrary(): void {
  const library = `${project}/node_modules/pdfjs-dist`
  for (const name of ['cmaps', 'standard_fonts', 'wasm', 'iccs'])
    cpSync(`${library}/${name}`, join(folder, 'pdf', name), { recursive: true })
  const worker = readFileSync(`${library}/build/pdf.worker.min.mjs`, 'utf8')
  writeFileSync(join(folder, 'pdf/worker.js'), inPlainLetters(keepHyphens(worker)))
}

/**
 * Many fonts have one sign for both hyphens, and programs such as XeTeX then write the soft one into the document. The
 * library leaves that out of the text, though it is seen: "hands-on" would be copied as "handson".
 */
function keepHyphens(worker: string): string {
  const signs = /(this\.unicode=)(\w+)(;this\.accent=\w+;this\.width=)(\w+);/g
  if (worker.match(signs)?.length !== 1) throw new Error('the PDF library keeps its letters in another way')
  return worker.replace(signs, '$1$4&&$2==="\\xad"?"-":$2$3$4;')
}

const sources = [
  'app',
  'protocol',
  'engine/page_scripts',
  'package-lock.json',
  'scripts/build.ts',
  'scripts/join_first_parts.ts',
  'scripts/licences.ts',
  'scripts/page_scripts.ts',
  'scripts/plain_letters.ts',
]

/**
 * A start must not wait for a build that would give the same files. Of several that begin together one builds: each would
 * take away what another puts there.
 */
/** Answers whether the files are others than a moment ago. */
export async function buildWindowIfChanged(): Promise<boolean> {
  const isBuilt = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === stateOfSources()
  if (isBuilt()) return false
  const release = takeTurn(join(project, '.build', 'building'))
  try {
    if (isBuilt()) return true
    await buildWindow()
    // Else it stays with hundreds of megabytes for as long as the browser runs.
    const { stop } = await import('esbuild')
    await stop()
    return true
  } finally {
    release()
  }
}

/** Not only the latest change: a newer file from an archive may be older than what was built here before. */
function stateOfSources(): string {
  const state = createHash('sha256')
  for (const source of sources) {
    const path = join(project, source)
    const inside = statSync(path).isDirectory() ? (readdirSync(path, { recursive: true }) as string[]) : []
    for (const name of ['', ...inside.sort()]) {
      const { mtimeMs, size } = statSync(join(path, name))
      state.update(`${source} ${name} ${mtimeMs} ${size}\n`)
    }
  }
  return state.digest('hex')
}

async function buildWindow(): Promise<void> {
  // Before anything is read: what changes meanwhile is built the next time.
  const state = stateOfSources()
  rmSync(folder, { recursive: true, force: true })
  await copyAssets()
  const { build, pageScripts, removeLeftPageScripts, joinFirstParts } = await loadBuilder()
  const [{ metafile }] = await Promise.all([build(options), build(pictureWorker), build(pageScripts)])
  removeLeftPageScripts()
  listFirstParts(await joinFirstParts(folder, outputsOf(metafile)))
  writeFileSync(stamp, state)
}

/** Builds again on every change and reports each finished build. */
export async function watchWindow(onBuilt: () => void): Promise<void> {
  rmSync(stamp, { force: true })
  await copyAssets()
  const { context, pageScripts, englishTexts } = await loadBuilder()
  const watching = await context({
    ...options,
    minify: false,
    define: { 'process.env.NODE_ENV': '"development"' },
    plugins: [
      reactOnce,
      {
        name: 'report',
        setup: ({ onEnd }) =>
          void onEnd(({ errors, metafile }) => {
            if (errors.length > 0 || !metafile) return
            listFirstParts(['main.js', englishTexts(outputsOf(metafile))])
            onBuilt()
          }),
      },
    ],
  })
  const others = await Promise.all([context(pictureWorker), context(pageScripts)])
  await Promise.all([watching, ...others].map((each) => each.watch()))
}

if (import.meta.main) await buildWindow()

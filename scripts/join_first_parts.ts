import { rmSync, writeFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { type BuildOptions, build, type Metafile, type Plugin } from 'esbuild'

/** Each file is a request, and each is read on a core of its own: a few of one size are there soonest. */
const wantedFiles = 5

/** Each file that is built anew takes the place of the one before. */
const inPlace = {
  allowOverwrite: true,
  bundle: true,
  format: 'esm',
  minify: true,
  sourcemap: true,
} satisfies BuildOptions

/** What the builder has cut off. */
interface Part {
  readonly path: string
  /** What it is joined into. */
  readonly file: string
  /** The names in it, and what they are called there. */
  readonly names: readonly (readonly [string, string])[]
}

/**
 * The builder cuts the program wherever a later part shares something with it, into sixty files by now. They become a
 * few, and where they were stand references to these. The English texts, which follow at once, refer to the few as well:
 * through the references they would come late. Returns the names of all that a start needs.
 */
export async function joinFirstParts(folder: string, outputs: Metafile['outputs']): Promise<string[]> {
  const program = inFiles(inOrder(outputs))
  const programFiles = [...new Set(program.map(({ file }) => file))]
  const parts = [...program, englishPart(outputs)]
  const files = [...programFiles, englishFile]
  const joining = files.map((file) => {
    // The last one brings the others along, in their order.
    const others = file === 'main.js' ? programFiles.filter((other) => other !== file) : []
    const contents = [
      ...others.map((other) => `import './${other}'`),
      ...parts
        .filter((part) => part.file === file)
        .map((part) => `export { ${asJoined(part)} } from './${part.path}'`),
    ]
    const options: BuildOptions = {
      stdin: { contents: contents.join('\n'), resolveDir: folder },
      outfile: join(folder, file),
      ...inPlace,
      plugins: [referToOthers(folder, file, parts)],
    }
    return build(options)
  })
  await Promise.all(joining)
  await referDirectly(folder, outputs, parts)
  for (const part of parts) {
    if (part.path === 'main.js') continue
    writeFileSync(join(folder, part.path), `export { ${asBefore(part)} } from '../${part.file}'\n`)
    rmSync(join(folder, `${part.path}.map`))
  }
  return [...files, ...forFirstPage(outputs)]
}

/** The window has begun when a page first needs them, but nothing may be loaded before they are there. */
function forFirstPage(outputs: Metafile['outputs']): string[] {
  const folder = 'app/webview/protection/'
  return Object.keys(outputs).filter((path) => {
    const { entryPoint, inputs = {} } = outputs[path] ?? {}
    const isList = path.endsWith('.bin') && Object.keys(inputs).some((input) => input.startsWith(folder))
    return isList || entryPoint === `${folder}protection_lists.ts`
  })
}

/** Else each part that is loaded later would ask for dozens of references before it can run. */
async function referDirectly(
  folder: string,
  outputs: Metafile['outputs'],
  parts: readonly Part[],
): Promise<void> {
  const isFirst = (path: string) => parts.some((part) => part.path === path)
  const later = Object.keys(outputs).filter((path) => /^parts.*\.js$/.test(path) && !isFirst(path))
  await build({
    entryPoints: later.map((path) => join(folder, path)),
    outdir: join(folder, 'parts'),
    ...inPlace,
    plugins: [referToFiles(folder, parts)],
  })
}

/** Leaves everything where it is, but looks through the references. */
function referToFiles(folder: string, parts: readonly Part[]): Plugin {
  return {
    name: 'refer to files',
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /^\./ }, ({ kind, path, resolveDir }) => {
        const found = nameOf(folder, join(resolveDir, path))
        const isReference = kind === 'import-statement' && parts.some((part) => part.path === found)
        return isReference ? { path: found, namespace: 'reference' } : { path, external: true }
      })
      onLoad({ filter: /./, namespace: 'reference' }, ({ path }) => {
        const part = parts.find((each) => each.path === path) as Part
        return { contents: `export { ${asBefore(part)} } from '../${part.file}'`, resolveDir: folder }
      })
    },
  }
}

/** As the builder writes it, on every system. */
const nameOf = (folder: string, path: string) => relative(folder, path).replaceAll(sep, '/')

const englishFile = 'english.js'

function englishPart(outputs: Metafile['outputs']): Part {
  const path = englishTexts(outputs)
  return { path, file: englishFile, names: (outputs[path]?.exports ?? []).map((name) => [name, name]) }
}

export function englishTexts(outputs: Metafile['outputs']): string {
  return Object.keys(outputs).find((path) => outputs[path]?.entryPoint === 'app/l10n/en.ts') as string
}

const asJoined = ({ names }: Part) => names.map(([name, joined]) => `${name} as ${joined}`)
const asBefore = ({ names }: Part) => names.map(([name, joined]) => `${joined} as ${name}`)

type Output = readonly [path: string, about: Metafile['outputs'][string]]

/** As they run, so that each needs only those before it. */
function inOrder(outputs: Metafile['outputs']): Output[] {
  const ordered = new Map<string, Output[1]>()
  const visit = (path: string) => {
    const about = outputs[path]
    if (!about || ordered.has(path)) return
    for (const { kind, path: needed } of about.imports) if (kind === 'import-statement') visit(needed)
    ordered.set(path, about)
  }
  visit('main.js')
  return [...ordered]
}

function inFiles(ordered: readonly Output[]): Part[] {
  const wantedSize = ordered.reduce((sum, [, { bytes }]) => sum + bytes, 0) / wantedFiles
  let sizeBefore = 0
  return ordered.map(([path, { bytes, exports }], index) => {
    // What lies over a border belongs to the side with its middle.
    const number = Math.floor((sizeBefore + bytes / 2) / wantedSize)
    sizeBefore += bytes
    const file = path === 'main.js' || number >= wantedFiles - 1 ? 'main.js' : `first_${number}.js`
    return { path, file, names: exports.map((name) => [name, `part${index}_${name}`] as const) }
  })
}

/** Takes in what belongs to this file, refers to the others for the rest, and leaves what is loaded later. */
function referToOthers(folder: string, file: string, parts: readonly Part[]): Plugin {
  return {
    name: 'refer to others',
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /^\./ }, ({ kind, path, resolveDir, namespace }) => {
        const found = nameOf(folder, join(resolveDir, path))
        const part = parts.find((each) => each.path === found)
        if (part?.file === englishFile && file !== englishFile)
          return { path: `./${englishFile}`, external: true }
        if (kind === 'dynamic-import' || namespace === 'other') return { path: `./${found}`, external: true }
        if (!part) return { path: `./${found}`, external: true }
        return part.file === file ? undefined : { path: found, namespace: 'other' }
      })
      onLoad({ filter: /./, namespace: 'other' }, ({ path }) => {
        const part = parts.find((each) => each.path === path) as Part
        return { contents: `export { ${asBefore(part)} } from './${part.file}'`, resolveDir: folder }
      })
    },
  }
}

import { readFileSync } from 'node:fs'
import { registerHooks } from 'node:module'
import { fileURLToPath } from 'node:url'
import { transformSync } from 'esbuild'

/** Lets tests load the window's sources as they are: components are compiled, styles are empty. */
registerHooks({
  load(url, context, nextLoad) {
    const path = url.split('?')[0] as string
    if (path.endsWith('.tsx')) {
      const source = readFileSync(fileURLToPath(path), 'utf8')
      const { code } = transformSync(source, { loader: 'tsx', jsx: 'automatic', format: 'esm' })
      return { format: 'module', source: code, shortCircuit: true }
    }
    if (path.endsWith('.css')) {
      // A class is called after itself, so that a test can name it.
      const source = 'export default new Proxy({}, { get: (_, name) => String(name) })'
      return { format: 'module', source, shortCircuit: true }
    }
    if (path.endsWith('.bin')) {
      return { format: 'module', source: `export default ${JSON.stringify(path)}`, shortCircuit: true }
    }
    return nextLoad(url, context)
  },
})

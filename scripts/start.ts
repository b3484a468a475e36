import module from 'node:module'
import { installChromium } from './install_chromium.ts'
import { buildProgramIfChanged, builtProgram } from './program.ts'

try {
  installChromium()
} catch (error) {
  console.error((error as Error).message)
  process.exit(1)
}
const program = builtProgram()
// Only a fault reads the maps: its places are those of our sources.
if (program) module.setSourceMapsSupport(true)
const { run, StartError }: typeof import('../host/main.ts') = await import(program ?? '../host/main.ts')
await run(async () => {
  // Chromium has begun by now.
  const { buildWindowIfChanged } = await import('./build.ts')
  const isNew = await buildWindowIfChanged().catch((error: Error) => {
    throw new StartError(`The window's files can't be built: ${error.message}`)
  })
  // For the next start: the sources do as well.
  if (!program) buildProgramIfChanged().catch(() => {})
  return isNew
})

import { run } from '../host/main.ts'
import { buildWindowIfChanged } from './build.ts'
import { installChromium } from './install_chromium.ts'

try {
  installChromium()
} catch (error) {
  console.error((error as Error).message)
  process.exit(1)
}
await run(buildWindowIfChanged)

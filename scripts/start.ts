import { buildWindowIfChanged } from './build.ts'
import { installChromium } from './install_chromium.ts'

try {
  installChromium()
  await buildWindowIfChanged()
} catch (error) {
  console.error((error as Error).message)
  process.exit(1)
}
await import('../host/main.ts')

import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { AssetServer } from './asset_server.ts'
import { startChromium, withUnicode } from './chromium.ts'
import type { PipeTransport } from './pipe_transport.ts'
import { PrivateContents } from './private_contents.ts'

/** Far longer than it takes on a busy machine. */
const patienceMs = 60_000

/**
 * Lets the engine read the manifest of our window again. Installed anew, the window would lose the cookies of all sites.
 * Only a page of the engine's own can ask for it, so an engine that nobody sees opens that first.
 */
export async function updateWindow(engineFolder: string, folder: string): Promise<void> {
  const port = createServer().listen(0, '127.0.0.1')
  await once(port, 'listening')
  const assetPort = (port.address() as AddressInfo).port
  const assets = new AssetServer(folder, port, new PrivateContents())
  const engine = startChromium({
    profileFolder: engineFolder,
    environment: await withUnicode(process.env),
    assetPort,
    sitePort: assetPort,
    headless: true,
    debugPort: undefined,
    hasOwnFrame: false,
  })
  const tooLate = setTimeout(engine.kill, patienceMs)
  try {
    await askForUpdate(engine.transport)
  } catch (error) {
    console.log(`The window keeps its old frame: ${(error as Error).message}`)
  }
  await engine.transport.ask('Browser.close', {}).catch(() => {})
  engine.transport.close()
  await engine.ended
  clearTimeout(tooLate)
  assets.close()
}

interface Evaluated {
  readonly result: { readonly value?: boolean }
  readonly exceptionDetails?: { readonly exception?: { readonly description?: string } }
}

async function askForUpdate(transport: PipeTransport): Promise<void> {
  const { targetId } = (await transport.ask('Target.createTarget', { url: 'chrome://iwa-dev/' })) as {
    targetId: string
  }
  const { sessionId } = (await transport.ask('Target.attachToTarget', { targetId, flatten: true })) as {
    sessionId: string
  }
  const asking = { expression: `(${inPageOfEngine})()`, awaitPromise: true, returnByValue: true }
  for (;;) {
    const evaluated = await transport.ask('Runtime.evaluate', asking, sessionId).catch((error) => {
      // An empty page stands there at first, and may go while it answers.
      if (transport.hasEnded) throw error
    })
    const { result, exceptionDetails } = (evaluated ?? { result: { value: false } }) as Evaluated
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    if (result.value) return
  }
}

const inPageOfEngine = `async () => {
  if (location.href === 'about:blank') return false
  const { browserProxyFactory } = await import('chrome://iwa-dev/iwa_dev.mojom-webui.js')
  const { handler } = browserProxyFactory.getInstance()
  const { apps } = await handler.getInstalledAppsInfo()
  // What is there already is refused.
  for (const { appId } of apps) await handler.updateDevProxyInstalledApp(appId).catch(() => {})
  return true
}`

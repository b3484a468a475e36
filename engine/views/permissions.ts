import type { CDPSession } from 'puppeteer-core'

/**
 * A page's question reaches the window only for what the window itself may use. Writing to the clipboard, keeping the
 * screen on and feeling how the device is moved are no questions in any browser, and the engine would refuse them in
 * page views. The place is granted in the engine's preferences.
 */
export async function letPagesAsk(engine: CDPSession, windowUrl: string): Promise<void> {
  const { protocol, host } = new URL(windowUrl)
  const windowOrigin = `${protocol}//${host}`
  const allow = (name: string, origin?: string) =>
    engine.send('Browser.setPermission', {
      permission: { name },
      setting: 'granted',
      ...(origin && { origin }),
    })
  await Promise.all([
    ...['camera', 'microphone', 'clipboard-read'].map((name) => allow(name, windowOrigin)),
    ...['clipboard-write', 'screen-wake-lock', 'accelerometer', 'gyroscope', 'magnetometer'].map((name) =>
      allow(name),
    ),
  ])
}

import type { CDPSession } from 'puppeteer-core'
import { ignoreIfGone } from '../ignore_if_gone.ts'

/**
 * In the page's own world. While an assistant works in a page it counts as focused, and might write the clipboard at any
 * time. Only the person's own press lets it: that alone makes trusted events. So it may stay when they take the page.
 */
const source = `(() => {
  const lastsMs = 5000
  let pressedAtMs = -Infinity
  const now = performance.now.bind(performance)
  for (const type of ['pointerdown', 'pointerup', 'keydown'])
    addEventListener(type, ({ isTrusted }) => { if (isTrusted) pressedAtMs = now() }, true)
  const { prototype } = globalThis.Clipboard ?? {}
  for (const name of ['write', 'writeText']) {
    const original = prototype?.[name]
    if (!original) continue
    prototype[name] = {
      async [name](data) {
        if (now() - pressedAtMs < lastsMs) return Reflect.apply(original, this, [data])
        throw new DOMException('Write permission denied.', 'NotAllowedError')
      },
    }[name]
  }
})()`

/** The engine's names for it. */
const scripts = new WeakMap<CDPSession, Promise<string | undefined>>()

export function guardClipboard(session: CDPSession, isAttended: boolean): void {
  const known = scripts.get(session)
  if (isAttended && !known) scripts.set(session, addTo(session))
  if (isAttended || !known) return
  scripts.delete(session)
  removeFrom(session, known).catch(ignoreIfGone)
}

async function addTo(session: CDPSession): Promise<string | undefined> {
  const script = { source, runImmediately: true }
  return (await session.send('Page.addScriptToEvaluateOnNewDocument', script).catch(ignoreIfGone))?.identifier
}

async function removeFrom(session: CDPSession, name: Promise<string | undefined>): Promise<void> {
  const identifier = await name
  if (identifier) await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
}
